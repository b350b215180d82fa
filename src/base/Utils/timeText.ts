const WEEKDAYS = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'];
const MINUTE = 60_000;
const WEEK = 7 * 24 * 60 * MINUTE;

export function padTwoDigits(value: number | string): string {
  return String(value).padStart(2, '0');
}

/** Formats a local time: y, M, d, h (0 to 23), m and s, doubled for two digits, as in "yyyy-MM-dd hh:mm". */
export function dateFormat(date: Date, pattern: string): string {
  const values: Record<string, number> = {
    y: date.getFullYear(),
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
  };
  return pattern.replace(/yyyy|MM?|dd?|hh?|mm?|ss?/g, (field) =>
    String(values[field[0]]).padStart(field.length, '0'),
  );
}

/** The short time of conversations and messages; `withTime` adds the hour to days before today. */
export function getTimeStringAutoShort2(milliseconds: number, withTime = false): string {
  const time = new Date(milliseconds);
  const now = new Date();
  const clock = withTime ? ` ${dateFormat(time, 'hh:mm')}` : '';
  const fullDate = dateFormat(time, 'yyyy/M/d') + clock;
  if (time.getFullYear() !== now.getFullYear()) return fullDate;

  const isDaysAgo = (days: number) =>
    time.toDateString() === new Date(now.getFullYear(), now.getMonth(), now.getDate() - days).toDateString();
  const age = now.getTime() - milliseconds;
  if (isDaysAgo(0)) return age < MINUTE ? '刚刚' : dateFormat(time, 'hh:mm');
  if (isDaysAgo(1)) return `昨天${clock}`;
  if (isDaysAgo(2)) return `前天${clock}`;
  if (age <= WEEK) return WEEKDAYS[time.getDay()] + clock;
  return fullDate;
}
