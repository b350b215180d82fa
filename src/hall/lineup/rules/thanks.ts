/** What a card of thanks says. */
export interface HallThanksFields {
  title: string;
  today_waves: string;
  week_waves: string;
  remarks: string;
}

const WAVES = /^(0|[1-9]\d{0,7})(\.\d{1,2})?$/;

/** Why the card can't be sent; "" when it can. Lengths count letters, an emoji being one. */
export function validateHallThanksFields(fields: HallThanksFields): string {
  const { title, today_waves, week_waves, remarks } = fields;
  const length = [...title.trim()].length;
  if (!length || length > 30) return '请填写名称，最多30字';
  if (!WAVES.test(today_waves) || !WAVES.test(week_waves)) {
    return '波数须为非负数字，最多8位整数和2位小数';
  }
  return remarks.split('\n').length > 15 || [...remarks].length > 2000 ? '备注最多15行、2000字' : '';
}
