/*
 * Runs name and size cases through FileHelper's static methods, with nothing mocked, so the
 * extension lists, picture paths and unit limits are checked together.
 */
import { expect, it } from 'vitest';
import { FileHelper, FileType } from './FileHelper';

// '.jpeg' has a type but no picture of its own, so it shares the general 'file' picture with
// unknown extensions.
it.each([
  ['合同.PDF', FileType.PDF, 'pdf'],
  ['a.b.docx', FileType.Word, 'word'],
  ['表.xls', FileType.Excel, 'excel'],
  ['a.ppt', FileType.PPT, 'ppt'],
  ['a.pptx', undefined, 'file'],
  ['a.tar.gz', undefined, 'file'],
  ['照片.jpeg', FileType.Image, 'file'],
  ['README', undefined, 'file'],
])('%s has its type and picture', (name, type, picture) => {
  expect(FileHelper.getFileType(name)).toBe(type);
  expect(FileHelper.getFileIconInfo(name)?.icon).toBe(`./assets/file-types/${picture}.png`);
});

it('has no picture without a name', () => {
  expect(FileHelper.getFileIconInfo('')).toBeUndefined();
});

it.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.00 KB'],
  [1048576, '1.00 M'],
  [1073741824, '1.00G'],
])('%d bytes read as %s', (bytes, text) => {
  expect(FileHelper.getFileSizeFormat(bytes)).toBe(text);
});
