/**
 * Pages come late, and with them their styles. Where two files style the same class with the same weight, the
 * order in which they arrive would decide how an element looks; `npm run lint` fails on that. So a class is
 * styled by the file beside its view. Whoever shows the view passes a class of their own or a variable, or
 * styles it behind a class of their own, which weighs more than the view's own look. Views that are made to be
 * shaped from outside give that look no weight: `:where(.zr-icon-button)`.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';

interface Rule {
  file: string;
  selector: string;
  /** Classes of the element that gets the style. */
  classes: string[];
  /** Nothing stands in front of the element: this is the class's own look. */
  isOwn: boolean;
  weight: string;
  properties: string[];
}

/** Takes the innermost brackets, and what names them, away until there are none. */
function withoutBrackets(text: string): string {
  const outer = text.replace(/(:[\w-]+)?\([^()]*\)/g, '');
  return outer === text ? text : withoutBrackets(outer);
}

/** Ids, then classes with attributes and states, then elements. */
function weightOf(selector: string): string {
  const counted = selector
    .replace(/:where\((?:[^()]|\([^()]*\))*\)/g, '')
    .replace(/:(not|is|has)\(/g, ' ')
    .replace(/::[\w-]+/g, ' element ');
  const count = (pattern: RegExp) => counted.match(pattern)?.length ?? 0;
  return [
    count(/#[\w-]+/g),
    count(/\.[\w-]+|\[[^\]]*\]|:[\w-]+/g),
    count(/(?<![\w.:#[-])[a-z][\w-]*/g),
  ].join();
}

function readRules(file: string, css: string): Rule[] {
  const text = css.replace(/\/\*.*?\*\//gs, '');
  return [...text.matchAll(/([^{};]+)\{([^{}]*)\}/g)].flatMap(([, selectors, body]) => {
    const properties = [...body!.matchAll(/(?:^|;)\s*([\w-]+)\s*:/g)].map(([, name]) => name!);
    return selectors!.split(/,(?![^(]*\))/).map((one) => {
      const selector = one.trim();
      const parts = withoutBrackets(selector).split(/\s*[\s>+~]\s*/);
      const classes = [...parts.at(-1)!.matchAll(/\.(zr-[\w-]+)/g)].map(([, name]) => name!);
      return { file, selector, classes, isOwn: parts.length === 1, weight: weightOf(selector), properties };
    });
  });
}

/** One sets the other, too: `border` and `border-color`. */
const overlap = (one: string, other: string) =>
  one === other || one.startsWith(`${other}-`) || other.startsWith(`${one}-`);

export function undecided(files: Record<string, string>): string[] {
  const rules = Object.entries(files).flatMap(([file, css]) => readRules(file, css));
  const names = new Set(rules.flatMap(({ classes }) => classes));
  return [...names].flatMap((name) => {
    const styling = rules.filter(({ classes }) => classes.includes(name));
    return styling.flatMap((own) =>
      styling.flatMap((other) => {
        if (!own.isOwn || own.file === other.file || own.weight !== other.weight) return [];
        const both = own.properties.find((one) => other.properties.some((two) => overlap(one, two)));
        return both
          ? [
              `${other.file}: "${other.selector}" and the own look of .${name} ("${own.selector}", ${own.file}) both set ${both} with the same weight`,
            ]
          : [];
      }),
    );
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const list = execFileSync('git', ['ls-files', '-co', '--exclude-standard', 'src'], { encoding: 'utf8' });
  const files = list.split('\n').filter((file) => file.endsWith('.css') && existsSync(file));
  const found = undecided(Object.fromEntries(files.map((file) => [file, readFileSync(file, 'utf8')])));
  for (const line of found) console.error(line);
  if (found.length) process.exitCode = 1;
}
