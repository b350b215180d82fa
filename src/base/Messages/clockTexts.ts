const two = (value: number) => String(value).padStart(2, '0');

/** "HH:mm" of a time in seconds. */
export function clockText(seconds: number): string {
  const date = new Date(seconds * 1000);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

/** The text of a date row: as much of the date as differs from now. */
export function dateRowText(seconds: number, now = new Date()): string {
  const date = new Date(seconds * 1000);
  const clock = clockText(seconds);
  const day = `${two(date.getMonth() + 1)}月${two(date.getDate())}日`;
  if (date.getFullYear() !== now.getFullYear()) return `${date.getFullYear()}年${day} ${clock}`;
  const today = date.getMonth() === now.getMonth() && date.getDate() === now.getDate();
  return today ? clock : `${day} ${clock}`;
}

/** "mm:ss" of a length in whole seconds; a part of a second is left out. */
export function lengthText(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds)) || 0;
  return `${two(Math.floor(whole / 60))}:${two(whole % 60)}`;
}

/** As `lengthText`, counting a begun second as a whole one. */
export function formatSecond(seconds: number): string {
  return lengthText(Math.ceil(seconds));
}
