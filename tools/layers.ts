/**
 * Who may import whom. `npm run lint` fails on anything that these tables don't allow; add a line here when a
 * feature really has to build on another, never in both directions.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';
import { pathToFileURL } from 'node:url';

/** From the lowest; whatever isn't named is a feature and stands between `base` and `app`. */
const LAYERS = ['im', 'base', 'features', 'app'];

/** Which feature may import which other. Of a leaf file, nothing may lead on to a third feature. */
const AMONG_FEATURES: Record<string, Record<string, 'any' | 'leaves'>> = {
  hall: { cydecoration: 'leaves' },
  cydecoration: { cywallet: 'any' },
};

/** Inside base, from the lowest. Folders on one line may import each other. */
const INSIDE_BASE = [
  ['Utils/'],
  ['Components/Look/'],
  ['Service/'],
  ['Components/', 'Messages/'],
  ['Hall/'],
  ['Pages/'],
  ['Registrations/'],
  [''],
];

/** What only a page has. The connection client and the service run without one. */
const OF_PAGES = /^(react|antd|axios)(\/|-|$)|\.css$|\.tsx$/;

export interface Import {
  /** A path from the top of the project, or the name of a package. */
  to: string;
  /** Gone before anything runs. */
  typeOnly: boolean;
}

/** Imports by file. */
export type Graph = Map<string, Import[]>;

const isTest = (file: string) => /\.test\.tsx?$/.test(file);
const isModule = (file: string) => /^src\/[^/]+\/module\.tsx?$/.test(file);
const folderOf = (file: string) => (file.startsWith('src/') ? file.split('/')[1]! : undefined);
const layerOf = (folder: string) => {
  const layer = LAYERS.indexOf(folder);
  return layer < 0 ? LAYERS.indexOf('features') : layer;
};
const placeInBase = (file: string) => {
  const path = file.slice('src/base/'.length);
  return INSIDE_BASE.findIndex((folders) => folders.some((folder) => path.startsWith(folder)));
};

/** Why this import must not be, or nothing. */
function fault(from: string, { to }: Import, graph: Graph): string | undefined {
  const [own, other] = [folderOf(from), folderOf(to)];
  if (!own) return other ? serviceFault(from, to, graph) : undefined;
  if (own === 'im' && OF_PAGES.test(to)) return 'the connection client knows neither views nor requests';
  if (!graph.has(to) && !other) return undefined;
  if (!other) return isTest(from) ? undefined : 'the page knows nothing outside src';
  if (isModule(to) && own !== 'app' && !(own === other && (isTest(from) || from === 'src/base/index.ts'))) {
    return 'only start-up imports a module file';
  }
  if (own === other) {
    if (own === 'base' && !isTest(from) && placeInBase(to) > placeInBase(from)) {
      return `inside base, ${INSIDE_BASE[placeInBase(from)]} stands below ${INSIDE_BASE[placeInBase(to)]}`;
    }
    const leavesCore = from.startsWith('src/hall/core/') && !to.startsWith('src/hall/core/');
    return leavesCore ? 'the core of the halls imports none of their screens' : undefined;
  }
  if (layerOf(own) > layerOf(other)) return undefined;
  if (layerOf(own) < layerOf(other)) return `${own} stands below ${other}`;
  const allowed = AMONG_FEATURES[own]?.[other];
  if (!allowed) return `the feature ${own} may not build on ${other}`;
  const beyond = allowed === 'leaves' && reached(to, graph).find((file) => isForeign(file, other));
  return beyond ? `only leaf files of ${other}: this one leads to ${beyond}` : undefined;
}

/** Whether the file belongs to a feature other than this. */
function isForeign(file: string, feature: string): boolean {
  const folder = folderOf(file);
  return !!folder && folder !== feature && layerOf(folder) === LAYERS.indexOf('features');
}

function serviceFault(from: string, to: string, graph: Graph): string | undefined {
  if (!from.startsWith('service/') || isTest(from)) return undefined;
  const page = reached(to, graph).find((name) => OF_PAGES.test(name));
  return page && `the service imports only plain files of src, and this one leads to ${page}`;
}

/** The file and all that it needs to run. */
function reached(start: string, graph: Graph): string[] {
  const found = new Set([start]);
  for (const file of found) {
    for (const { to, typeOnly } of graph.get(file) ?? []) if (!typeOnly) found.add(to);
  }
  return [...found];
}

export function faults(graph: Graph): string[] {
  return [...graph].flatMap(([from, imports]) =>
    imports.flatMap((one) => {
      const reason = fault(from, one, graph);
      return reason ? [`${from} imports ${one.to}: ${reason}`] : [];
    }),
  );
}

const IMPORT =
  /(?:^|\n)\s*(?:import|export)\s+(type\s+)?(?:[\w*{][^'";]*?\sfrom\s+)?'([^']+)'|\bimport\(\s*'([^']+)'\s*\)/g;

export function readImports(file: string, text: string, exists: (path: string) => boolean): Import[] {
  return [...text.matchAll(IMPORT)].map(([, type, name, late]) => {
    const typeOnly = !!type;
    const wanted = (name ?? late)!;
    if (!wanted.startsWith('.')) return { to: wanted, typeOnly };
    const path = normalize(join(dirname(file), wanted));
    const endings = ['', '.ts', '.tsx', '/index.ts'];
    const found = endings.map((ending) => path + ending).find((one) => /\.\w+$/.test(one) && exists(one));
    return { to: found ?? path, typeOnly };
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const list = ['ls-files', '-co', '--exclude-standard', 'src', 'service'];
  const files = execFileSync('git', list, { encoding: 'utf8' })
    .split('\n')
    .filter((file) => /\.tsx?$/.test(file) && existsSync(file));
  const graph: Graph = new Map(
    files.map((file) => [file, readImports(file, readFileSync(file, 'utf8'), existsSync)]),
  );
  const found = faults(graph);
  for (const line of found) console.error(line);
  if (found.length) process.exitCode = 1;
}
