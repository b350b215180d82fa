/*
 * Runs the draft validators against one valid base draft, which the cases in the table change in a
 * field or a few. The full check is tested through the list of messages it throws. The image and
 * text validators are also called directly where sizes, unknown rules or inner spaces matter.
 */
import { expect, it } from 'vitest';
import {
  assertValidReportDraft,
  normalizeReportValue,
  type ReportDraft,
  validateReportImages,
  validateReportText,
} from './draft';

const MIB = 1024 * 1024;
/**
 * A plain object with just the two properties that the image rules read, so a picture of 10 MiB
 * needs no bytes.
 */
const picture = (size = 10, type = 'image/png') => ({ size, type }) as File;
const draft: ReportDraft = {
  hallId: 'g',
  selectedMemberUIDs: ['a'],
  statisticTypeID: 's',
  statisticTypeVersion: '1',
  statisticMethod: 'numeric_sum',
  value: '',
  collectScreenshot: true,
  localImageFiles: [],
  reportRuntimeToken: 't',
};

/**
 * Merges the changes over the valid base and turns the throw into a list: an empty one means that
 * the draft passed.
 */
function errorsOf(changes: Partial<ReportDraft>): string[] {
  try {
    assertValidReportDraft({ ...draft, ...changes });
    return [];
  } catch (error) {
    return (error as { errors: string[] }).errors;
  }
}

/**
 * The IDs differ from each other, so a case about their number can't set off the message about
 * duplicates.
 */
const uids = (count: number) => Array.from({ length: count }, (_, index) => `u${index}`);

it.each<[what: string, changes: Partial<ReportDraft>, errors: string[]]>([
  ['a number may be left out', {}, []],
  ['a text may not', { statisticMethod: 'text', value: ' \t\u3000\u0085' }, ['请输入报备内容']],
  ['emoji count once', { value: '🎤'.repeat(255) }, []],
  ['one sign too many', { value: 'x'.repeat(256) }, ['报备内容不能超过 255 个字符']],
  ['nine pictures', { localImageFiles: Array(9).fill(picture()) }, []],
  [
    'ten, one of them moving',
    { localImageFiles: [...Array(9).fill(picture()), picture(10, 'image/gif')] },
    ['每次报备最多选择 9 张图片', '图片格式仅支持 PNG、JPG'],
  ],
  [
    'pictures that nobody asked for',
    { collectScreenshot: false, localImageFiles: [picture()] },
    ['当前报备统计项未开启截图收集'],
  ],
  ['nobody', { selectedMemberUIDs: [''] }, ['请至少选择 1 位报备成员']],
  ['somebody twice', { selectedMemberUIDs: ['a', '', 'a'] }, ['报备成员不能重复']],
  ['a hundred', { selectedMemberUIDs: uids(100) }, []],
  ['one more', { selectedMemberUIDs: uids(101) }, ['每次最多选择 100 位报备成员']],
  [
    'all at once, in order',
    { hallId: ' ', reportRuntimeToken: '', statisticTypeID: '', selectedMemberUIDs: [] },
    ['缺少群聊标识', 'Hall 运行状态尚未加载，请刷新后重试', '请选择报备统计项', '请至少选择 1 位报备成员'],
  ],
])('%s', (_what, changes, errors) => {
  // The order counts here: text messages first, then those on pictures, then the remaining faults
  // in the order of their table.
  expect(errorsOf(changes)).toEqual(errors);
});

it('pictures may weigh just as much as the rules say', () => {
  expect(validateReportImages([picture(10 * MIB)]).errors).toEqual([]);
  expect(validateReportImages([picture(10 * MIB + 1)]).errors).toEqual(['单张图片不能超过 10 MiB']);
  // Six times 9 MiB is 54 MiB: no picture breaks the limit for one, so the total alone is
  // reported.
  expect(validateReportImages(Array(6).fill(picture(9 * MIB))).errors).toEqual(['图片总大小不能超过 50 MiB']);
});

it('space goes from around a value only, and a byte order mark is none', () => {
  expect(normalizeReportValue(' \u0085 a  b\u3000')).toBe('a  b');
  // String.prototype.trim would remove this mark, so the case fails if the pattern is replaced by
  // trim.
  expect(normalizeReportValue('\ufeff')).toBe('\ufeff');
  // With unknown rules nothing is trimmed, so ' a ' counts three characters, and an empty text is
  // no error but leaves three open questions.
  const unknown = { required: null, maxLength: null, whitespaceHandling: null };
  expect(validateReportText(' a ', unknown)).toMatchObject({ characterCount: 3, errors: [] });
  expect(validateReportText('', unknown).unresolvedRules).toHaveLength(3);
});
