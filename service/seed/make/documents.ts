/**
 * Makes the sample documents that people exchange: `npx tsx service/seed/make/documents.ts` writes them into
 * `seed/files`. Each is the smallest file that its program still opens.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { strToU8, zipSync } from 'fflate';

/**
 * Resolved from this module's own address, so the script may be started from another directory.
 */
const folder = fileURLToPath(new URL('../files/', import.meta.url));
const office = 'http://schemas.openxmlformats.org';
const relations = `${office}/officeDocument/2006/relationships`;
const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

interface Part {
  /**
   * Path inside the archive without a leading slash; write adds the slash where the list of types
   * needs it.
   */
  path: string;
  /** Ending of its content type. */
  type: string;
  /**
   * Body without the XML declaration, which write puts in front.
   */
  xml: string;
  /** Names and kinds of the parts that it refers to, as rId1, rId2 and so on. */
  uses?: [kind: string, target: string][];
}

/**
 * Numbers follow the order of the list, so an r:id in a part's xml has to match the place in its
 * uses: in opening.ppt rId1 is the master and rId2 the slide.
 */
const links = (uses: [kind: string, target: string][]) =>
  `${head}<Relationships xmlns="${office}/package/2006/relationships">${uses
    .map(
      ([kind, target], index) =>
        `<Relationship Id="rId${index + 1}" Type="${relations}/${kind}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`;

/** A package of parts, the first of which is the document itself. */
function write(name: string, family: string, parts: Part[]): void {
  // A theme belongs to no family: its type ends in officedocument.theme+xml, while a slide gets
  // officedocument.presentationml.slide+xml.
  const types = parts
    .map(
      ({ path, type }) =>
        `<Override PartName="/${path}" ContentType="application/vnd.openxmlformats-officedocument.${type === 'theme' ? '' : `${family}.`}${type}+xml"/>`,
    )
    .join('');
  // The root relationship is what leads a program to the document, hence the rule that the first
  // part is the main one. These two entries also stand first in the archive.
  const files: Record<string, string> = {
    '[Content_Types].xml': `${head}<Types xmlns="${office}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${types}</Types>`,
    '_rels/.rels': links([['officeDocument', parts[0]!.path]]),
  };
  for (const { path, xml, uses } of parts) {
    files[path] = head + xml;
    // Relationships live in a _rels folder beside their part: xl/workbook.xml gets
    // xl/_rels/workbook.xml.rels. Targets count from the part's folder, which is why a slide
    // reaches its layout through ../slideLayouts.
    if (uses) files[path.replace(/([^/]+)$/, '_rels/$1.rels')] = links(uses);
  }
  pack(name, Object.fromEntries(Object.entries(files).map(([path, text]) => [path, strToU8(text)])));
}

function pack(name: string, files: Record<string, Uint8Array>): void {
  // Without a fixed date each run would write other bytes.
  writeFileSync(join(folder, name), zipSync(files, { mtime: '2026-10-01' }));
}

const lines = [
  '开麦前：试音、看公告、核对主持表。',
  '开场三句：先报厅名，再报今晚的主持，最后一句留给新人。',
];
write('handbook.docx', 'wordprocessingml', [
  {
    path: 'word/document.xml',
    type: 'document.main',
    xml: `<w:document xmlns:w="${office}/wordprocessingml/2006/main"><w:body>${['主持手册', ...lines]
      .map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`)
      .join('')}</w:body></w:document>`,
  },
]);

const rows = [
  ['时段', '主持', '嘉宾'],
  ['20:00', '江晚', '阿鹿'],
  ['21:00', '知夏', '小满'],
  ['22:00', '顾北', '白榆'],
];
const main = `${office}/spreadsheetml/2006/main`;
// The workbook finds its sheet through rId1, the single entry in its uses. Cells carry their text
// inline, which spares a part with shared strings.
write('schedule.xlsx', 'spreadsheetml', [
  {
    path: 'xl/workbook.xml',
    type: 'sheet.main',
    xml: `<workbook xmlns="${main}" xmlns:r="${relations}"><sheets><sheet name="周五夜场" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    uses: [['worksheet', 'worksheets/sheet1.xml']],
  },
  {
    path: 'xl/worksheets/sheet1.xml',
    type: 'worksheet',
    xml: `<worksheet xmlns="${main}"><sheetData>${rows
      .map(
        (cells) =>
          `<row>${cells.map((text) => `<c t="inlineStr"><is><t>${text}</t></is></c>`).join('')}</row>`,
      )
      .join('')}</sheetData></worksheet>`,
  },
]);

const spaces = `xmlns:a="${office}/drawingml/2006/main" xmlns:r="${relations}" xmlns:p="${office}/presentationml/2006/main"`;
/**
 * Frame of shapes that slide, layout and master share; without an argument it is empty. The group
 * itself has id 1, so shapes passed in count from 2.
 */
const tree = (shapes = '') =>
  `<p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:spTree></p:cSld>`;
const title =
  '<p:sp><p:nvSpPr><p:cNvPr id="2" name="title"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="900000" y="2400000"/><a:ext cx="7300000" cy="1500000"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:rPr lang="zh-CN" sz="4800"/><a:t>八点档开场</a:t></a:r></a:p></p:txBody></p:sp>';
/**
 * Twelve slots, dark and white by turns: dk1 at 0 is dark, lt1 at 1 is white. The order of the
 * names therefore decides which slots are light.
 */
const colours = ['dk1', 'lt1', 'dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6']
  .concat('hlink', 'folHlink')
  .map((name, index) => `<a:${name}><a:srgbClr val="${index % 2 ? 'FFFFFF' : '1A1D29'}"/></a:${name}>`)
  .join('');
const font = '<a:latin typeface="Arial"/><a:ea typeface=""/><a:cs typeface=""/>';
const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
/**
 * The theme format asks for at least three entries in each of its style lists, so one plain entry
 * is repeated.
 */
const thrice = (xml: string) => xml.repeat(3);
// The slide leads to the layout, the layout to the master, and the master back to the layout and
// on to the theme; a changed path has to change in uses too. The ids of master and layout share
// one range and must differ.
write('opening.ppt', 'presentationml', [
  {
    path: 'ppt/presentation.xml',
    type: 'presentation.main',
    xml: `<p:presentation ${spaces}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst><p:sldSz cx="9144000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`,
    uses: [
      ['slideMaster', 'slideMasters/slideMaster1.xml'],
      ['slide', 'slides/slide1.xml'],
    ],
  },
  {
    path: 'ppt/slides/slide1.xml',
    type: 'slide',
    xml: `<p:sld ${spaces}>${tree(title)}</p:sld>`,
    uses: [['slideLayout', '../slideLayouts/slideLayout1.xml']],
  },
  {
    path: 'ppt/slideLayouts/slideLayout1.xml',
    type: 'slideLayout',
    xml: `<p:sldLayout ${spaces}>${tree()}</p:sldLayout>`,
    uses: [['slideMaster', '../slideMasters/slideMaster1.xml']],
  },
  {
    path: 'ppt/slideMasters/slideMaster1.xml',
    type: 'slideMaster',
    xml: `<p:sldMaster ${spaces}>${tree()}<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
    uses: [
      ['slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['theme', '../theme/theme1.xml'],
    ],
  },
  {
    path: 'ppt/theme/theme1.xml',
    type: 'theme',
    xml: `<a:theme xmlns:a="${office}/drawingml/2006/main" name="Corvale"><a:themeElements><a:clrScheme name="Corvale">${colours}</a:clrScheme><a:fontScheme name="Corvale"><a:majorFont>${font}</a:majorFont><a:minorFont>${font}</a:minorFont></a:fontScheme><a:fmtScheme name="Corvale"><a:fillStyleLst>${thrice(fill)}</a:fillStyleLst><a:lnStyleLst>${thrice(`<a:ln w="9525">${fill}</a:ln>`)}</a:lnStyleLst><a:effectStyleLst>${thrice('<a:effectStyle><a:effectLst/></a:effectStyle>')}</a:effectStyleLst><a:bgFillStyleLst>${thrice(fill)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`,
  },
]);

// No office package, so it goes straight to pack. The poster must already lie in the folder, or
// the read throws; media.ts draws it.
pack('poster-source.zip', {
  '海报.jpg': readFileSync(join(folder, 'poster.jpg')),
  '说明.txt': strToU8('周五夜场海报，900 × 1280。'),
});
