/*
 * Turns a list of hand-written drafts into the items, releases and files of a shop. Helpers build
 * the drafts. On the first call of decorationShop, open walks them once: releaseOf reads the named
 * files, hashes the manifest and lists the assets, then itemOf derives the prices and points the
 * item at that release. The result stays in the module variable shop, so later calls see the same
 * maps. appearanceOf goes the other way, from an item back to its release.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { formatMoneyHundredths } from '../../src/base/Utils/money.ts';
import type {
  DecorationAppearanceRef,
  DecorationCategory,
  DecorationItem,
  DecorationSku,
} from '../../src/cydecoration/api/records.ts';
import { canonicalDecorationManifest } from '../../src/cydecoration/release/canonical.ts';
import type {
  DecorationAsset,
  DecorationManifest,
  DecorationPurpose,
  DecorationRelease,
} from '../../src/cydecoration/release/types.ts';
import { API } from '../http/server.ts';
import { type BubbleName, bubbleLayout, waveFrames } from './bubbles.ts';

/**
 * The entitlement is left out because it depends on who asks, while one ShopItem serves everybody.
 */
export type ShopItem = Omit<DecorationItem, 'entitlement'> & { current_release_id: string };

/** Days, 0 for good, and coins. */
type Terms = [days: number, coins: number][];
/**
 * Maps a purpose to a file name. One name may stand under several purposes.
 */
type Files = Partial<Record<DecorationPurpose, string>>;

/**
 * What is written by hand for one item. The manifest comes without layers, since releaseOf derives
 * them from files, and a missing status means online.
 */
interface Draft {
  id: string;
  name: string;
  description: string;
  category: DecorationCategory;
  terms: Terms;
  status?: 'offline' | 'disabled';
  manifest: Omit<DecorationManifest, 'layers'>;
  files: Files;
}

const still = { schema_version: 1, renderer: 'static_image' } as const;
/**
 * Both purposes name the same file, which gives two layers in the manifest but a single asset in
 * the release.
 */
const alone = (name: string): Files => ({ primary: `${name}.png`, fallback: `${name}.png` });
/**
 * Meant to be spread into a draft, as it fills manifest and files together: 'halo' needs halo.pag,
 * halo.png and halo-cover.png.
 */
const moving = (name: string) => ({
  manifest: { schema_version: 1, renderer: 'pag' } as const,
  files: { primary: `${name}.pag`, fallback: `${name}.png`, cover: `${name}-cover.png` },
});

/**
 * Builds the draft from the layout in bubbles.ts, so the manifest and the list of files follow the
 * same decorations and direction.
 */
function bubble(id: BubbleName, name: string, description: string, terms: Terms): Draft {
  const layout = bubbleLayout(id);
  const files: Files = { ...alone(id), cover: `${id}-cover.png` };
  for (const { purpose } of layout.decorations) files[purpose] = `${id}-${purpose}.png`;
  const draft = { id, name, description, category: 'chat_bubble' as const, terms };
  // The wave plays frames from one sheet, so its primary becomes wave-frames.png, while wave.png
  // stays as the fallback. It returns here and never gets files for a right side.
  if (id === 'wave') {
    const renderer = 'sprite_animation';
    const manifest = { schema_version: 2, renderer, sprite: waveFrames, bubble: layout } as const;
    return { ...draft, manifest, files: { ...files, primary: 'wave-frames.png' } };
  }
  // Only a layout with separate directions has a second picture for the right side. It serves as
  // primary and fallback there, just as alone does for the first.
  if (layout.direction === 'separate') {
    files.primary_right = `${id}-right.png`;
    files.fallback_right = `${id}-right.png`;
  }
  return { ...draft, manifest: { schema_version: 2, renderer: 'static_image', bubble: layout }, files };
}

/** A small picture that shows beside a place in the lineup. */
const seat = (drawing: BubbleName, name: string, description: string, terms: Terms): Draft => ({
  id: `${drawing}-seat`,
  name,
  description,
  category: 'normal_queue',
  terms,
  manifest: still,
  files: alone(`${drawing}-seat`),
});

const month = (coins: number): Terms => [[30, coins]];
/**
 * The order of the rows matters: itemOf numbers them from 1 as sort_order, so the 30 days come
 * first and the lasting right last.
 */
const all = (one: number, three: number, forever: number): Terms => [
  [30, one],
  [90, three],
  [0, forever],
];

/**
 * Ids must be unique over the whole list, because open keys its maps by them and a second draft
 * with the same id would replace the first. That is why a bubble is 'cat' and its seat 'cat-seat'.
 */
const drafts: Draft[] = [
  {
    id: 'wings',
    name: '羽翼麦克风',
    description: '排上麦位时，麦克风展开一对羽翼',
    category: 'normal_queue',
    terms: all(18, 46, 128),
    manifest: still,
    files: alone('wings'),
  },
  {
    id: 'halo',
    name: '灯环',
    description: '一圈灯火绕着麦位转动',
    category: 'normal_queue',
    terms: all(88, 228, 666),
    ...moving('halo'),
  },
  seat('cat', '橘猫占座', '排上麦位时，橘猫先替你趴好', all(28, 72, 198)),
  seat('bow', '缎带麦位', '在麦位边上系一条缎带', month(12)),
  seat('plane', '纸飞机报到', '一折纸飞机先到，人随后就到', month(10)),
  seat('peach', '蜜桃麦位', '排上麦位时，递上一颗蜜桃', month(8)),
  seat('mint', '柠檬麦位', '一片柠檬，润润嗓子再开麦', [[0, 0]]),
  seat('letter', '火漆印章', '给麦位盖上自己的印章', all(16, 42, 118)),
  {
    id: 'posy',
    name: '手捧花',
    description: '排上麦位时递上一束花',
    category: 'normal_queue',
    terms: month(8),
    status: 'disabled',
    manifest: still,
    files: alone('posy'),
  },
  {
    id: 'badge',
    name: '任务徽章',
    description: '任务排档时亮起的徽章',
    category: 'task_queue',
    terms: [[0, 0]],
    manifest: still,
    files: alone('badge'),
  },
  {
    id: 'door',
    name: '推门离场',
    description: '报备离场时，门轻轻推开',
    category: 'away_report',
    terms: month(6),
    manifest: still,
    files: alone('door'),
  },
  {
    id: 'lanterns',
    name: '放灯',
    description: '离场时，一盏盏灯升上夜空',
    category: 'away_report',
    terms: all(66, 168, 488),
    ...moving('lanterns'),
  },
  {
    id: 'megaphone',
    name: '回麦号角',
    description: '提醒麦上成员时响起的号角',
    category: 'return_reminder',
    terms: month(10),
    manifest: still,
    files: alone('megaphone'),
  },
  bubble('lamp', '海上灯火', '灯火映在夜里的海面上', all(38, 98, 288)),
  bubble('night', '月见草', '只在夜里开的花', all(45, 118, 348)),
  bubble('cat', '橘猫打盹', '一只橘猫趴在气泡边上打盹', all(60, 156, 460)),
  bubble('wave', '声浪', '随声音起伏的五道声浪', all(68, 176, 520)),
  bubble('star', '星野漫游', '一颗流星划过星野', all(58, 150, 288)),
  bubble('mint', '薄荷汽水', '刚倒出来的一杯，还冒着气泡', month(12)),
  bubble('celadon', '青瓷', '雨过天青，四角回纹', all(36, 92, 268)),
  bubble('peach', '蜜桃乌龙', '一颗熟透的蜜桃', month(12.5)),
  bubble('letter', '晚风信笺', '用火漆封好的信', month(28)),
  bubble('sunset', '落日电台', '收到的是落日，发出的是日出', all(48, 124, 366)),
  bubble('snow', '初雪', '屋檐上的第一场雪', month(30)),
  bubble('mist', '晨雾', '雾里的一座小岛', [[0, 0]]),
  bubble('bow', '蝴蝶结', '系在角上的蝴蝶结', month(18)),
  bubble('pine', '松间', '松林边的一片空地', month(20)),
  bubble('plane', '纸飞机', '折一架纸飞机送过去', all(32, 84, 246)),
  { ...bubble('tape', '磁带回声', '倒带，再听一遍', month(24)), status: 'offline' },
  {
    id: 'harbour',
    name: '晨港',
    description: '清早的港口，适合浅色模式',
    category: 'chat_background',
    terms: all(20, 52, 148),
    manifest: still,
    files: alone('harbour'),
  },
  {
    id: 'nightsea',
    name: '夜航',
    description: '熄了灯的海面，适合深色模式',
    category: 'chat_background',
    terms: all(20, 52, 148),
    manifest: still,
    files: alone('nightsea'),
  },
  {
    id: 'lotus',
    name: '莲灯入场',
    description: '顶上麦位时，一盏莲灯在水面绽开',
    category: 'replace_effect',
    terms: [[0, 6888]],
    ...moving('lotus'),
  },
  {
    id: 'comets',
    name: '流星顶麦',
    description: '三颗流星接连划过大厅',
    category: 'replace_effect',
    terms: all(168, 428, 1288),
    ...moving('comets'),
  },
];

const sha256 = (content: string | Buffer) => createHash('sha256').update(content).digest('hex');

/**
 * The bytes stay on the server side of the shop; releaseOf strips them before an asset goes into a
 * release.
 */
export interface DecorationFile extends DecorationAsset {
  bytes: Buffer;
}

/** Everything that can be had, with its releases and their files: read once, when first asked for. */
let shop: Shop | undefined;

interface Shop {
  items: Map<string, ShopItem>;
  releases: Map<string, DecorationRelease>;
  files: Map<string, DecorationFile>;
}

/**
 * Reads synchronously on the first call. If a file is missing, open throws before shop is set, so
 * the next call tries again.
 */
export function decorationShop(): Shop {
  shop ??= open();
  return shop;
}

function open(): Shop {
  const files = new Map<string, DecorationFile>();
  // Reads and hashes a file once, however many purposes or drafts name it. It also fills the files
  // map as a side effect, which therefore holds just the files that some draft names.
  const fileOf = (name: string): DecorationFile => {
    const known = files.get(name) ?? readFile(name);
    files.set(name, known);
    return known;
  };
  const items = new Map<string, ShopItem>();
  const releases = new Map<string, DecorationRelease>();
  for (const draft of drafts) {
    // The release comes before the item, because the item carries its id.
    const release = releaseOf(draft, fileOf);
    releases.set(release.release_id, release);
    items.set(draft.id, itemOf(draft, release.release_id));
  }
  return { items, releases, files };
}

/**
 * Throws when the file isn't there, so a draft may only name files that exist in the folder.
 */
function readFile(name: string): DecorationFile {
  const bytes = readFileSync(fileURLToPath(new URL(`files/${name}`, import.meta.url)));
  const digest = sha256(bytes);
  // The ending alone decides: any name that doesn't end in .png gets the PAG type and the fixed
  // size of 600 by 600.
  const isPicture = name.endsWith('.png');
  return {
    bytes,
    asset_id: name,
    // Another content has another address, so browsers may keep what they have.
    url: `${API}/decorations/files/${name}?v=${digest.slice(0, 8)}`,
    mime_type: isPicture ? 'image/png' : 'application/x-pag',
    sha256: digest,
    byte_size: bytes.length,
    // A picture says its size at the start; all animations of the samples have the same.
    width: isPicture ? bytes.readUInt32BE(16) : 600,
    height: isPicture ? bytes.readUInt32BE(20) : 600,
  };
}

function releaseOf(
  { id, manifest, files }: Draft,
  fileOf: (name: string) => DecorationFile,
): DecorationRelease {
  // Makes one layer for each purpose, in the order in which the keys entered files. Replacing the
  // primary of the wave keeps its place at the front.
  const layers = Object.entries(files).map(([purpose, name]) => ({
    asset_id: name,
    purpose: purpose as DecorationPurpose,
  }));
  // The Set drops repeated names: wings has two layers, primary and fallback, but one asset,
  // wings.png.
  const assets = [...new Set(Object.values(files))].map((name) => {
    const { bytes: _, ...asset } = fileOf(name);
    return asset;
  });
  // The hash below covers the manifest with its layers, thus names and purposes but not the
  // content of the files. Content is covered by the sha256 of each asset.
  const whole = { ...manifest, layers };
  return {
    release_id: `${id}-1`,
    item_id: id,
    version: '1',
    status: 'published',
    manifest: whole,
    manifest_hash: sha256(canonicalDecorationManifest({ manifest: whole })),
    assets,
  };
}

function itemOf(
  { id, name, description, category, terms, status, manifest }: Draft,
  release: string,
): ShopItem {
  // For lamp, all(38, 98, 288) gives lamp-30, lamp-90 and lamp-forever with sort_order 1, 2 and 3.
  // Zero days is falsy, hence 'forever' and 'permanent'. Coins are multiplied by 100 for the
  // formatter, so 12.5 goes in as 1250.
  const skus = terms.map(
    ([days, coins], index): DecorationSku => ({
      sku_id: `${id}-${days || 'forever'}`,
      kind: days ? 'duration' : 'permanent',
      duration_days: days,
      price_cv: formatMoneyHundredths(coins * 100),
      enabled: !status,
      sort_order: index + 1,
    }),
  );
  // Any status on the draft, offline or disabled, closes the sale through can_purchase and through
  // enabled on each SKU, yet the item stays in the shop with its prices.
  return {
    item_id: id,
    name,
    description,
    category,
    renderer: manifest.renderer,
    status: status ?? 'online',
    current_release_id: release,
    can_purchase: !status,
    // What is disabled can only be taken off.
    ...(status === 'disabled' && { allowed_actions: ['unequip'] }),
    skus,
  };
}

/** How an item looks to whoever meets it. */
export function appearanceOf(item: ShopItem): DecorationAppearanceRef {
  // The assertion holds for items out of decorationShop, where open stored the release under this
  // very id. An item with another release id would throw here.
  const { release_id, version, manifest_hash, manifest } = decorationShop().releases.get(
    item.current_release_id,
  )!;
  return {
    renderer: manifest.renderer,
    item_id: item.item_id,
    release_id,
    appearance_version: '1',
    release_version: version,
    manifest_hash,
  };
}
