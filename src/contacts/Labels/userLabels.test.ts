/*
 * Checks how label names and replies are normalized, how a choice becomes a list of changes, what
 * the service sends for them, and where the popover stands. The planning and sending tests share
 * one reply with four labels, chosen so that member "a" is alone, alone beside groups, together
 * with another, and absent.
 */
import { expect, test, vi } from 'vitest';
import { LabelService } from './LabelService';
import { labelsOfUser, normalizeUserLabelName, normalizeUserLabels, planUserLabels } from './userLabels';
import { userLabelsPopoverPosition } from './userLabelsPopoverPosition';

// The limit counts code points, so the microphone, two UTF-16 units long, takes one of the 20
// places and is not cut in half. Trimming comes before cutting, which is why the third name keeps
// a space at its end.
test.each([
  ['  夜场   主持 ', '夜场 主持'],
  ['一二三四五六七八九十一二三四五六七八九十一二三四五', '一二三四五六七八九十一二三四五六七八九十'],
  ['1234567890123456789 x', '1234567890123456789 '],
  ['一二三四五六七八九十一二三四五六七八九🎤🎤', '一二三四五六七八九十一二三四五六七八九🎤'],
  [' \t\n ', ''],
])('the name "%s" is kept as "%s"', (typed, kept) => {
  expect(normalizeUserLabelName(typed)).toBe(kept);
});

test('what can be read of a reply becomes labels, the rest is left out', () => {
  // The first five entries are dropped. In entry 3 the numeric group ids are not text, so the id
  // comes from `groups`, while the count of 4 stands. In entry 5 the listed "g2" wins over
  // `groups`, the count of -1 is raised to 1, and the negative version is left out.
  const entries = [
    null,
    'label',
    { id: 0, name: '无号' },
    { id: 'x', name: '无号' },
    { id: 1, name: '  ' },
    { id: '2', name: ' 主持 ', members: [{ uid: ' a ', name: 'A' }, { uid: 7 }, null], version: '3' },
    { id: 3, name: '群', group_ids: [880, 881], groups: [{ group_no: 'g1' }], group_count: 4, version: 0 },
    { id: 4, name: '只有数', group_count: 2, version: '' },
    { id: 5, name: '号', group_ids: ['g2', ' '], groups: [{ group_no: 'g1' }], group_count: -1, version: -1 },
  ];
  const blank = { members: [], groups: [], groupIDs: [], groupCount: 0, version: undefined };
  expect(normalizeUserLabels(entries)).toEqual([
    { ...blank, id: 2, name: '主持', members: [{ uid: 'a', name: 'A' }], version: 3 },
    {
      ...blank,
      id: 3,
      name: '群',
      groups: [{ group_no: 'g1', group_name: '' }],
      groupIDs: ['g1'],
      groupCount: 4,
      version: 0,
    },
    { ...blank, id: 4, name: '只有数', groupCount: 2 },
    {
      ...blank,
      id: 5,
      name: '号',
      groups: [{ group_no: 'g1', group_name: '' }],
      groupIDs: ['g2'],
      groupCount: 1,
    },
  ]);
  expect(normalizeUserLabels({ msg: 'no list' })).toEqual([]);
});

const reply = [
  { id: 1, name: '独自', members: [{ uid: 'a' }], version: 4 },
  { id: 2, name: '有群', members: [{ uid: 'a' }], group_count: 2, version: 0 },
  { id: 3, name: '众人', members: [{ uid: 'a' }, { uid: 'b' }] },
  { id: 4, name: '别人', members: [{ uid: 'b' }], group_ids: ['g1'] },
];
const labels = normalizeUserLabels(reply);

// Columns are the case, the wanted labels, those ticked at the start, and the expected members by
// label id, where undefined means removal. In the fifth case labels 1 and 2 were not ticked at the
// start and are not wanted, so the user made no choice about them. In the last one label 4 was
// ticked before and after, so the removal made elsewhere stands.
test.each<[string, number[], number[] | undefined, Record<number, string[] | undefined>]>([
  ['nothing', [1, 2, 3], undefined, {}],
  ['a label that is gone by now', [1, 2, 3, 9], undefined, {}],
  ['one more', [1, 2, 3, 4], undefined, { 4: ['b', 'a'] }],
  ['none: what nobody and no group is left in goes', [], undefined, { 1: undefined, 2: [], 3: ['b'] }],
  ['one less, while another device added the user to 1 and 2', [], [3], { 3: ['b'] }],
  ['one more, while another device took the user out of 4', [3, 4, 1], [3, 4], {}],
])('a choice changes %s', (_, wanted, before, changes) => {
  const planned = planUserLabels(labels, 'a', wanted, before);
  expect(Object.fromEntries(planned.map(({ label, uids }) => [label.id, uids]))).toEqual(changes);
});

test('labels are found by member, and nobody without an id has any', () => {
  expect(labelsOfUser(labels, ' b ').map(({ id }) => id)).toEqual([3, 4]);
  expect(labelsOfUser(labels, ' ')).toEqual([]);
});

test('all changes go out; groups that are only counted are left alone; a conflict is put into words', async () => {
  const client = {
    get: vi.fn(async () => reply),
    post: vi.fn(),
    put: vi.fn(async (path: string, _body: object) => {
      if (path === 'label/4') throw { status: 409, msg: '未知错误', error: null };
    }),
    delete: vi.fn(async () => {}),
  };
  const service = new LabelService(client as unknown as ConstructorParameters<typeof LabelService>[0]);
  // Wanting label 4 alone touches all four labels, and the update of label 4 is the one that
  // fails.
  await expect(service.setUserLabels('a', [4])).rejects.toMatchObject({
    msg: '标签已在其他设备更新，请刷新后重试',
  });
  expect(client.delete.mock.calls).toEqual([['label/1']]);
  // `toEqual` ignores undefined fields: label 2 is sent without group ids because two groups are
  // counted and none is listed.
  expect(client.put.mock.calls).toEqual([
    ['label/2', { name: '有群', member_uids: [], version: 0 }],
    ['label/3', { name: '众人', member_uids: ['b'], group_ids: [] }],
    ['label/4', { name: '别人', member_uids: ['b', 'a'], group_ids: ['g1'] }],
  ]);
});

/**
 * A row 42 high, as the three edges that the position depends on.
 */
const row = (top: number, right = 1000) => ({ top, right, bottom: top + 42 });

// In the first case 142 + 7 gives top 149, and 1000 - 287 gives left 713. In the second just 51
// remain below, so the top is 800 - 294 - 7 = 499. In the third there is more room below (201)
// than above (150), and 199 is pulled up to 98 to keep the margin of 8.
test.each([
  ['under the row', row(100), [1440, 900], { left: 713, top: 149, above: false }],
  ['above it near the foot', row(800), [1440, 900], { left: 713, top: 499, above: true }],
  ['where there is more room', row(150), [960, 400], { left: 665, top: 98, above: false }],
  ['inside a tiny window', row(10, 100), [200, 200], { left: 8, top: 8, width: 184, maxHeight: 184 }],
] as const)('the popover stands %s', (_, anchor, [width, height], position) => {
  expect(userLabelsPopoverPosition(anchor, width, height)).toMatchObject(position);
});
