/*
 * Checks the import rules against a small made-up project held in memory. The project keeps every
 * rule by itself, which the first test confirms. Each further case adds one forbidden line to one
 * file, builds the graph anew and expects a single fault with the fitting reason. Nothing is read
 * from disk.
 */
import { expect, test } from 'vitest';
import { faults, type Graph, readImports } from './layers';

/**
 * Some entries are allowed only narrowly: the hall page may import art.ts because that file needs
 * the wallet for a type alone, whereas shop.tsx needs it at run time.
 */
const project: Record<string, string> = {
  'src/im/Channel.ts': '',
  'src/im/wire.ts': '',
  'src/base/Utils/money.ts': '',
  'src/base/Service/Route.ts': '',
  'src/base/Components/Row.tsx': '',
  'src/base/module.ts': '',
  'src/base/index.ts': `export { BaseModule } from './module';`,
  'src/app/start.ts': `import { HallModule } from '../hall/module';`,
  'src/hall/module.ts': `import { Client } from './core/Client';\nimport('./lineup/Page');`,
  'src/hall/core/Client.ts': `import { money } from '../../base/Utils/money';`,
  'src/hall/lineup/Page.tsx': `import {\n  art,\n} from '../../cydecoration/art';`,
  'src/cydecoration/art.ts': `import type { Order } from '../cywallet/order';`,
  'src/cydecoration/shop.tsx': `import { pay } from '../cywallet/order';`,
  'src/cywallet/order.ts': '',
  'service/main.ts': `import { port } from '../src/im/wire.ts';`,
};

/** What is found once this line stands in this file, too. */
function plant(file: string, line: string): string[] {
  // The added line follows a line break, since an import is recognised only at the start of a
  // line.
  const files = { ...project, [file]: `${project[file] ?? ''}\n${line}` };
  // The keys of the object stand in for the disk when endings such as .ts are tried.
  const graph: Graph = new Map(
    Object.entries(files).map(([name, text]) => [name, readImports(name, text, (path) => path in files)]),
  );
  return faults(graph);
}

test('the plan itself holds', () => {
  expect(plant('src/im/Channel.ts', '')).toEqual([]);
});

test.each<[file: string, line: string, reason: RegExp]>([
  ['src/im/Channel.ts', `import { money } from '../base/Utils/money';`, /im stands below base/],
  ['src/im/Channel.ts', `import axios from 'axios';`, /neither views nor requests/],
  ['src/base/Service/Route.ts', `import type { Client } from '../../hall/core/Client';`, /below hall/],
  ['src/hall/lineup/Page.tsx', `import { start } from '../../app/start';`, /hall stands below app/],
  ['src/hall/lineup/Page.tsx', `import { BaseModule } from '../../base/module';`, /only start-up/],
  ['src/cywallet/order.ts', `export { art } from '../cydecoration/art';`, /may not build on/],
  ['src/hall/lineup/Page.tsx', `import { Shop } from '../../cydecoration/shop';`, /leads to src\/cywallet/],
  ['src/hall/core/Client.ts', `const page = import('../lineup/Page');`, /none of their screens/],
  ['src/base/Service/Route.ts', `import { Row } from '../Components/Row';`, /Service\/ stands below/],
  ['src/base/Utils/money.ts', `import { main } from '../../../service/main';`, /outside src/],
  ['service/main.ts', `import { Row } from '../src/base/Components/Row.tsx';`, /plain files/],
])('%s with %s', (file, line, reason) => {
  // The list must hold exactly one fault, so a new case may break only one rule.
  expect(plant(file, line)).toEqual([expect.stringMatching(reason)]);
});
