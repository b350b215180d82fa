// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest';
import { ListItem } from '../../base/Components/List/ListItem';
import { ListItemSwitch } from '../../base/Components/List/ListItemSwitch';
import { HallFavoriteSettingSwitch } from '../../base/Hall/HallFavoriteSettingSwitch';
import { Row, Section } from '../../base/Service/Section';
import { ZRApp } from '../../base/Service/ZRApp';
import type {
  HallGroupSettings,
  HallSettingsOptions,
  HallStatisticType,
  HallTopCardSkin,
} from '../core/records/settings';
import { arrangeBasicRows, hallSettingsRowTitle } from './basic/basicRows';
import {
  formatTwoDecimals,
  hallCapabilityNote,
  isHallFieldVisible,
  resolveHallSettingsPermissions,
} from './kit/rules';
import { insertionChanges, publishBounds } from './queue/publishBounds';
import { isStatisticDraftValid, isStatisticNameTaken, statisticTypeDraft } from './reports/statistics';
import { parseTaskAssignment, taskPresets, withLineBreaks } from './tasks/taskAssignment';
import { isUsableTopCardSkin, resolveTopCardSkinUrl } from './topCards/skins';
import { isNewcomerTopCardType } from './topCards/topCardTypes';

/**
 * Builds just the part of the options that a test needs. The cast hides the gaps from the type
 * checker, so a rule that starts to read another part finds `undefined` there.
 */
const options = (fields: object) => fields as HallSettingsOptions;

describe('times of signing up', () => {
  const times = (start: number, duration: number, inserts: boolean, deadline: number) => ({
    publish_start_minute: start,
    publish_end_minute: duration,
    insert_enabled: inserts,
    insert_deadline_minute: deadline,
  });
  // The last expected number is 119 less the start: 119 - 48 = 71, 119 - 59 = 60, 119 - 0 = 119.
  // The one before it is the duration plus one, 13 or 51. In the last row a deadline of 90 leaves
  // 119 - 90 = 29 for the start, and a hint comes with it.
  it.each([
    [times(48, 12, false, 30), [59, '', 60, 13, 71]],
    [times(48, 12, true, 30), [59, '', 29, 13, 71]],
    [times(59, 12, false, 30), [59, '', 59, 13, 60]],
    [times(0, 50, true, 90), [29, '，或先缩短插队截止时长', 60, 51, 119]],
  ])('%o leave %o', (rules, bounds) => {
    // The values are compared by position, so a new order of the properties that `publishBounds`
    // returns breaks these rows even if the numbers stay right.
    expect(Object.values(publishBounds(rules))).toEqual(bounds);
  });
  it('move a deadline along that would lie outside', () => {
    // With a duration of 12 the smallest deadline is 13, so the stored 5 is raised to it in the
    // same change that turns the switch on.
    expect(insertionChanges(times(48, 12, false, 5), true)).toEqual({
      insert_enabled: true,
      insert_deadline_minute: 13,
    });
    // 30 already lies between 13 and 71, so the deadline is not sent along.
    expect(insertionChanges(times(48, 12, false, 30), true)).toEqual({ insert_enabled: true });
  });
});

describe('a list of task values', () => {
  // The third preset has a step of 20 hundredths and so 10,000 / 20 = 500 values, exactly
  // `max_items`: the preset alone must pass, and one value more must not.
  const limits = options({
    task_assignment: { max_items: 500, max_bytes: 65_536, value: { min: '0.01', max: '100' } },
  });
  it.each([
    ['1<2<3', ['1.00', '2.00', '3.00']],
    ['1，2、3 5', ['1.00', '2.00', '3.00', '5.00']],
    ['  ', []],
    [withLineBreaks(taskPresets[2].text), expect.objectContaining({ length: 500 })],
  ])('reads "%s"', (text, values) => {
    const { assignment, error } = parseTaskAssignment(text, limits);
    expect(error).toBe('');
    expect(assignment.items.map(({ value }) => value)).toEqual(values);
  });
  it('names each value for people and for the service', () => {
    const [item] = parseTaskAssignment('2.5', limits).assignment.items;
    // The key comes from the form with two decimals, so "2.5" and "2.50" lead to the same key.
    expect(item).toEqual({ key: 'score_2_50', name: '2.5', value: '2.50', enabled: true, sort_order: 0 });
  });
  // "2<2.00" fails because values are compared in hundredths, 200 against 200. "0" has a valid
  // form and fails only by its range. The last row has 501 pieces, and since these are counted
  // before any is read, the message is about the number and not about 101.
  it.each([
    ['3<2', '任务分值必须从小到大排列，且不能重复'],
    ['2<2.00', '任务分值必须从小到大排列，且不能重复'],
    ['01', '“01”不是有效分值，最多保留两位小数'],
    ['1.', '“1.”不是有效分值，最多保留两位小数'],
    ['0', '任务分值必须在 0.01 到 100.0 之间'],
    [`${taskPresets[2].text}<101`, '任务分值最多支持 500 个'],
  ])('refuses "%s"', (text, message) => {
    expect(parseTaskAssignment(text, limits).error).toBe(message);
  });
});

describe('skins of cards', () => {
  // Stands in for the data source that turns a relative path into an address. It is set while the
  // tests are collected, hence before the first of them runs.
  ZRApp.dataSource.commonDataSource = { getFileURL: (path: string) => `/api/v1/${path}` } as never;
  const cover = { url: '/assets/hall/top-card/newcomer/light-2-cover.png' };
  const effect = { engine: 'pag', effect_id: 'light-2', width: 1125, height: 310, duration_ms: 4000 };
  // The base record is usable as it stands, so a refusal below comes from the fields that a row
  // overrides.
  const skin = (fields: object) =>
    ({
      skin_id: 'builtin_newcomer_light_2',
      schema_version: 1,
      status: 'published',
      is_free: true,
      release_version: '1',
      mode: 'pag',
      cover,
      fallback: cover,
      use_effect: effect,
      queue_effect: null,
      ...fields,
    }) as HallTopCardSkin;
  // The built-in animation must match exactly: another release or one additional field in its
  // effect is refused. The two still pictures differ only in `use_effect`, which has to be null
  // for that mode.
  it.each([
    ['a built-in animation', {}, true],
    ['another release of it', { release_version: '2' }, false],
    ['one with more to it', { use_effect: { ...effect, sound: 'x' } }, false],
    ['a still picture', { skin_id: 's', mode: 'static', use_effect: null }, true],
    ['a still picture that moves', { skin_id: 's', mode: 'static' }, false],
    ['one that costs something', { is_free: false }, false],
  ])('%s', (_, fields, usable) => {
    expect(isUsableTopCardSkin(skin(fields))).toBe(usable);
  });
  // A path that steps upwards, holds a space or has a script scheme gives "", while a web address
  // comes back unchanged, even with its scheme in capitals.
  it.each([
    ['file/preview/hall/top-card-skins/a/b.png', '/api/v1/file/preview/hall/top-card-skins/a/b.png'],
    ['file/preview/hall/top-card-skins/../secret.png', ''],
    ['file/preview/hall/top-card-skins/a b.png', ''],
    ['javascript:alert(1)', ''],
    ['HTTPS://example.com/a.png', 'HTTPS://example.com/a.png'],
  ])('%s is loaded from "%s"', (url, address) => {
    expect(resolveTopCardSkinUrl(url)).toBe(address);
  });
  it.each([
    ['新人置顶卡', true],
    [' 新 人 卡', true],
    ['新人卡卡', false],
    ['魅力置顶', false],
  ])('"%s" is a card for newcomers: %s', (name, isNewcomer) => {
    // The other arguments stay the same, so the name alone makes the difference: spaces inside it
    // are ignored, but a near match such as "新人卡卡" does not count.
    expect(isNewcomerTopCardType('g', undefined, name)).toBe(isNewcomer);
  });
});

describe('kinds of reports', () => {
  const type = (fields: object) =>
    ({ type_id: 't', name: '礼物 流水', method: 'text', ...fields }) as HallStatisticType;
  const limits = options({ text: { statistic_type_name: { min_length: 1, max_length: 20 } } });
  it.each([
    ['  礼物   流水 ', true],
    ['任务', true],
    ['礼物', false],
  ])('"%s" is taken: %s', (name, taken) => {
    expect(isStatisticNameTaken(name, [type({})])).toBe(taken);
    // The two calls of `type({})` make separate objects with the same `type_id`, so this also
    // shows that the edited type is left out by its id and not by identity.
    expect(isStatisticNameTaken('礼物 流水', [type({})], type({}))).toBe(false);
  });
  it('need a unit that fits only while they are new', () => {
    // A fresh draft has the unit "record", which goes with texts only. Changing just the method
    // leaves a pair that does not fit, and the first expectation rests on that.
    const draft = { ...statisticTypeDraft(), name: '点歌', method: 'numeric_sum' as const };
    const isValid = (fields: object, edited?: HallStatisticType) =>
      isStatisticDraftValid({ ...draft, ...fields }, [], limits, edited);
    expect(isValid({})).toBe(false);
    expect(isValid({ business_unit: 'cny' })).toBe(true);
    expect(isValid({ business_unit: '' }, type({ method: 'group_sum' }))).toBe(true);
    // The edited type counts texts here, so the draft's numeric method is refused for leaving the
    // family; the empty unit is not the reason, as the line before shows.
    expect(isValid({ business_unit: '' }, type({}))).toBe(false);
  });
});

describe('what may be changed, and what is shown', () => {
  const all = { can_edit_public_setting: true, can_edit_queue: true } as HallGroupSettings['permissions'];
  const can = (capabilities: object) => options({ capabilities, dependencies: [] });
  it('needs the right and a service that takes it', () => {
    expect(resolveHallSettingsPermissions(all, can({ write_enabled: true }))).toMatchObject({
      queue: true,
      publicSetting: false,
      mode: false,
    });
    // The same rights and capabilities as above: the third argument alone opens the public
    // settings.
    expect(resolveHallSettingsPermissions(all, can({ write_enabled: true }), true).publicSetting).toBe(true);
    expect(resolveHallSettingsPermissions(all, undefined).queue).toBe(false);
  });
  it('follows the switch that a field depends on', () => {
    const some = options({ dependencies: [{ parent: 'queue.other.on', children: ['queue.other.x'] }] });
    // `on` is `unknown` so that a truthy value other than `true` can be tried: "yes" keeps the
    // field hidden. A path that no dependency lists is shown even with the switch off.
    const isShown = (on: unknown, path = 'queue.other.x') =>
      isHallFieldVisible(some, { queue: { other: { on } } }, path);
    expect([isShown(true), isShown('yes'), isShown(false, 'queue.other.y')]).toEqual([true, false, true]);
  });
  it('says what a rule does not do yet', () => {
    const note = (capabilities: object) => hallCapabilityNote(can(capabilities), 'bought_slot');
    expect(note({ queue_bought_slot_billing_enabled: true })).toContain('暂未生效');
    expect(note({ queue_bought_slot_enabled: true })).toContain('不产生平台扣款');
    expect(
      note({ queue_bought_slot_enabled: true, queue_bought_slot_billing_enabled: true }),
    ).toBeUndefined();
  });
  // "1.239" becomes "1.23": further decimals are cut off, not rounded.
  it.each([
    ['5', '5.00'],
    ['0.5', '0.50'],
    ['1.239', '1.23'],
    ['x', ''],
  ])('stores %s as "%s"', (value, text) => {
    expect(formatTwoDecimals(value)).toBe(text);
  });
});

it("arranges the rows of other modules by what they are about, with a section's text below its last row", () => {
  const row = (title: string, cell: typeof Row.prototype.cell = ListItemSwitch) =>
    new Row({ cell, properties: { title } });
  // Rows are placed one by one and not by section: "备注" and "群聊名称" come in together and end up in
  // different groups. A title that no group knows goes to "others" instead of getting lost.
  const groups = arrangeBasicRows(
    [
      new Section({ rows: [row('备注', ListItem), row('群聊名称', ListItem)] }),
      new Section({
        rows: [row('消息免打扰'), new Row({ cell: HallFavoriteSettingSwitch }), row('置顶聊天')],
      }),
      new Section({ rows: [row('消息回执')], subtitle: '会提示已读' }),
      new Section({ rows: [row('陌生的开关')] }),
    ],
    [new Section({ rows: [row('群管理', ListItem)] })],
  );
  const shown = groups.flatMap(({ id, blocks }) =>
    blocks.map(({ rows, flat, subtitle }) => [
      id,
      flat ? 'flat' : 'well',
      rows.map(hallSettingsRowTitle).join(' '),
      subtitle,
    ]),
  );
  expect(shown).toEqual([
    ['profile', 'flat', '群聊名称', undefined],
    ['management', 'well', '群管理', undefined],
    ['personal', 'flat', '备注', undefined],
    ['personal', 'well', '置顶聊天 保存到排档收藏', undefined],
    ['notifications', 'well', '消息免打扰', undefined],
    ['privacy', 'well', '消息回执', '会提示已读'],
    ['others', 'well', '陌生的开关', undefined],
  ]);
});
