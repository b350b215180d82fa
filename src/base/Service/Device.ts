/**
 * Turns a user agent into short names of its system and browser by trying patterns in a fixed
 * order, where the first match wins. The order matters because agents name more than one: those of
 * Android also say Linux, and those of Chrome also say Safari.
 */
const systems: [pattern: RegExp, name: (version: string) => string][] = [
  [/Windows NT (\d+\.\d+)/i, (version) => `Windows ${version}`],
  [/Mac OS X (\d+_\d+(?:_\d+)?)/i, (version) => `MacOS ${version.replaceAll('_', '.')}`],
  [/Android (\d+(?:\.\d+)?)/i, (version) => `Android ${version}`],
  [/CPU (?:iPhone )?OS (\d+_\d+(?:_\d+)?)/i, (version) => `iOS ${version.replaceAll('_', '.')}`],
  [/Linux/i, () => 'Linux (version not available)'],
];

/** The operating system that a user agent names, as the list of logged-in devices shows it. */
export function systemOf(userAgent: string): string {
  for (const [pattern, name] of systems) {
    const match = pattern.exec(userAgent);
    if (match) return name(match[1]);
  }
  return 'Unknown OS and version';
}

/** The browser and its major version. */
export function browserOf(userAgent: string): string {
  const major = (token: string) => new RegExp(`${token}/(\\d+)`, 'i').exec(userAgent)?.[1];
  const chrome = major('Chrome');
  if (chrome) return `Chrome ${chrome}`;
  const firefox = major('Firefox');
  if (firefox) return `Firefox ${firefox}`;
  // The number after `Safari/` is the engine's, so the version comes from another token:
  // `Version/17.1 Safari/605.1.15` gives "Safari 17".
  if (major('Safari')) return `Safari ${major('Version') ?? ''}`.trim();
  const edge = major('Edge');
  return edge ? `Edge ${edge}` : 'Unknown browser';
}
