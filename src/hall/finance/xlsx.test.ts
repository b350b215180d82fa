/*
 * Hands finished workbooks to programs that share no code with the writer: a spreadsheet reader
 * for the contents and Python's zipfile for the archive. The checksum and the column names are
 * compared with known values. `python3` has to be on the path.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import readXlsxFile from 'read-excel-file/node';
import { expect, test } from 'vitest';
import { buildXlsxWorkbook, crc32, encodeUtf8, spreadsheetColumnName } from './xlsx';

test('another program reads the workbook as it was written', async () => {
  // 28 columns go past Z to AB, so cell references with two letters are read as well.
  const wide = Array.from({ length: 28 }, (_, column) => `第${column + 1}列`);
  const bytes = buildXlsxWorkbook('a/b:c', [
    wide,
    ['A & B <C> "d"', '第一行\n第二行', '换\f页\uffff\ufffe\u0001', '', '007'],
    [],
    ['=1+1', { number: '-12.50' }],
  ]);
  const [sheet] = await readXlsxFile(Buffer.from(bytes));
  expect(sheet.sheet).toBe('a b c');
  expect(sheet.data[0]).toEqual(wide);
  // The line break survives while the characters XML forbids are gone. "007" keeps its zeros, and
  // an empty text comes back as null.
  expect(sheet.data[1].slice(0, 5)).toEqual(['A & B <C> "d"', '第一行\n第二行', '换页', null, '007']);
  // Index 3, because the empty row before it keeps its place.
  expect(sheet.data[3].slice(0, 2)).toEqual(['=1+1', -12.5]);
});

test('a plain archive program finds nothing wrong with it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'workbook-'));
  const file = join(folder, 'rules.xlsx');
  try {
    writeFileSync(file, buildXlsxWorkbook('??', []));
    const check = `import sys, zipfile
z = zipfile.ZipFile(sys.argv[1]); print(z.testzip(), len(z.namelist()), 'name="Sheet1"' in z.read('xl/workbook.xml').decode())`;
    // testzip gives None when every checksum fits. The workbook has five parts, and a name of
    // nothing but forbidden signs becomes Sheet1.
    expect(execFileSync('python3', ['-c', check, file], { encoding: 'utf8' }).trim()).toBe('None 5 True');
  } finally {
    rmSync(folder, { recursive: true });
  }
});

test('the archive checksum is the standard one', () => {
  expect(crc32(encodeUtf8('123456789'))).toBe(0xcbf43926);
});

// The pairs lie where a name gets longer or its first letter changes: 702 is the last name with
// two letters.
test.each([
  [1, 'A'],
  [26, 'Z'],
  [27, 'AA'],
  [52, 'AZ'],
  [702, 'ZZ'],
  [703, 'AAA'],
])('column %i is %s', (column, name) => {
  expect(spreadsheetColumnName(column)).toBe(name);
});
