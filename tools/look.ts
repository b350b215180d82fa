/**
 * Writes what the look derives from its sources: the icons from `tools/icons/*.svg`, and the colours that the
 * kit's theme needs from `tokens.css`. Run `npx tsx tools/look.ts` after changing either.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';

const look = join(import.meta.dirname, '../src/base/Components/Look');
const head = '// Written by tools/look.ts. Do not edit.\n';

type Attributes = Record<string, string>;

function attributes(text: string): Attributes {
  const found: Attributes = {};
  for (const [, name, value] of text.matchAll(/([\w-]+)="([^"]*)"/g)) {
    const reactName = name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
    found[reactName] = value;
  }
  return found;
}

/** An icon in the common line style needs only its paths; the few solid ones bring their own attributes. */
function drawing(svg: string) {
  const { xmlns: _, width: _w, height: _h, viewBox, ...root } = attributes(svg.slice(0, svg.indexOf('>')));
  const box = Number(viewBox.split(' ')[2]);
  const lineStyle = box === 24 && root.strokeWidth === '1.6';
  let tint: string | undefined;
  const shapes: [string, Attributes][] = [];
  for (const [, tag, text] of svg.matchAll(/<(path|circle) ([^>]*?)\/>/g)) {
    const own = attributes(text);
    if (own.class === 'tint') tint = own.d;
    else shapes.push([tag, own]);
  }
  return { box, ...(lineStyle ? {} : { root }), ...(tint ? { tint } : {}), shapes };
}

function icons(): string {
  const folder = join(import.meta.dirname, 'icons');
  const lines = readdirSync(folder)
    .filter((file) => file.endsWith('.svg'))
    .sort()
    .map((file) => {
      const name = JSON.stringify(basename(file, '.svg'));
      return `  ${name}: ${JSON.stringify(drawing(readFileSync(join(folder, file), 'utf8')))},`;
    });
  return `${head}export const drawings = {\n${lines.join('\n')}\n};\n`;
}

/** Light and dark value of each plain colour and shadow. */
export function palette(css: string) {
  const block = (selector: string) => {
    const start = css.indexOf(`${selector} {`);
    const body = css.slice(start, css.indexOf('\n}', start));
    const pairs = body.matchAll(/--zr-((?:color|shadow)-[\w-]+):\s*([^;]+);/g);
    return Object.fromEntries([...pairs].map(([, name, value]) => [name, value.replace(/\s+/g, ' ')]));
  };
  const light = block('\nbody');
  return { light, dark: { ...light, ...block('\nbody[theme-mode="dark"]') } };
}

writeFileSync(join(look, 'icons.generated.ts'), icons());
const colours = palette(readFileSync(join(look, 'tokens.css'), 'utf8'));
writeFileSync(
  join(look, 'palette.generated.ts'),
  `${head}export const palette = ${JSON.stringify(colours, null, 2)};\n`,
);
