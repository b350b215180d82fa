/**
 * Writes a workbook of one sheet. Its parts lie in the archive uncompressed, which every spreadsheet program reads
 * and which needs no library in the page.
 */

export const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/** Texts stay texts, whatever they look like; a number becomes a cell to calculate with. */
export type Cell = string | { number: string };

/**
 * Sizes in the archive count bytes, not characters, so texts are encoded before they are measured:
 * "第" is one character but three bytes.
 */
export const encodeUtf8 = (text: string): Uint8Array => new TextEncoder().encode(text);

/**
 * For each byte value, what eight single-bit steps of CRC-32 make of it, lowest bit first. crc32
 * then needs one lookup a byte.
 */
const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
  return value;
});

export function crc32(bytes: Uint8Array): number {
  let value = 0xffffffff;
  for (const byte of bytes) value = crcTable[(value ^ byte) & 0xff] ^ (value >>> 8);
  // `^` yields a signed number; the shift by 0 makes it unsigned, or 0xcbf43926 would come out
  // negative. No bytes at all give 0.
  return (value ^ 0xffffffff) >>> 0;
}

export function concatBytes(parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  // The total is summed first, so everything is copied once into a new array and the parts stay as
  // they are.
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

/**
 * Lowest byte first, as ZIP wants it: 0x0800 becomes 00 08. Bits above the sixteenth are cut off,
 * which uint32LE relies on for its lower half.
 */
export const uint16LE = (value: number) => Uint8Array.of(value & 0xff, (value >>> 8) & 0xff);
export const uint32LE = (value: number) => concatBytes([uint16LE(value), uint16LE(value >>> 16)]);

/**
 * The apostrophe needs no entry, since the attributes written here stand in double quotes.
 */
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Drops what XML can't hold at all, since one such character makes the whole file unreadable. */
export function escapeXmlText(text: string): string {
  // Tab, line feed and carriage return stay. The four signs are replaced in a single pass, so the
  // & of a fresh `&lt;` isn't escaped again.
  return (
    text
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
      .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
      .replace(/[&<>"]/g, (sign) => entities[sign])
  );
}

/** 1 is A, 27 is AA. */
export function spreadsheetColumnName(column: number): string {
  let name = '';
  // There is no digit for zero, hence the minus 1. For 28, 27 % 26 is 1, a B, and 27 / 26 leaves
  // 1, an A in front: AB. A column of 0 gives an empty name.
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / 26))
    name = String.fromCharCode(65 + ((rest - 1) % 26)) + name;
  return name;
}

/**
 * Lays out all records, then the directory that points to them, then the end record through which
 * a reader finds the directory. The number of entries has to fit 16 bits, and sizes and offsets
 * 32.
 */
export function buildStoredZip(entries: [name: string, content: string][]): Uint8Array<ArrayBuffer> {
  const records: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  // Where the next record starts. After the loop it is the length of all records, and so the start
  // of the directory.
  let offset = 0;
  for (const [entryName, text] of entries) {
    const name = encodeUtf8(entryName);
    const content = encodeUtf8(text);
    // Version 2.0, names in UTF-8, stored, no date; then checksum, both sizes, and no extra field.
    const shared = concatBytes([
      ...[20, 0x0800, 0, 0, 0].map(uint16LE),
      ...[crc32(content), content.length, content.length].map(uint32LE),
      uint16LE(name.length),
      uint16LE(0),
    ]);
    // Name and content follow the header without any gap; readers find their ends by the lengths
    // in `shared`. The directory entry repeats the same bytes, so the two can't disagree.
    const record = concatBytes([uint32LE(0x04034b50), shared, name, content]);
    records.push(record);
    // No comment, first disk, no attributes.
    directory.push(
      concatBytes([
        uint32LE(0x02014b50),
        uint16LE(20),
        shared,
        ...[0, 0, 0].map(uint16LE),
        uint32LE(0),
        uint32LE(offset),
        name,
      ]),
    );
    offset += record.length;
  }
  const index = concatBytes(directory);
  const end = concatBytes([
    uint32LE(0x06054b50),
    ...[0, 0, entries.length, entries.length].map(uint16LE),
    uint32LE(index.length),
    uint32LE(offset),
    uint16LE(0),
  ]);
  return concatBytes([...records, index, end]);
}

/**
 * Namespaces are names that readers compare letter by letter; nothing is loaded from them.
 */
const formats = 'http://schemas.openxmlformats.org';
const spreadsheet = `${formats}/spreadsheetml/2006/main`;
const documentRelationships = `${formats}/officeDocument/2006/relationships`;
const partType = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
/**
 * The declaration has to be the very first thing in a part, so nothing may be put before it, not
 * even a blank.
 */
const xml = (content: string) => `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${content}`;

/**
 * Targets are relative to the folder of the part they belong to: `worksheets/sheet1.xml` for the
 * workbook means `xl/worksheets/sheet1.xml`. The workbook refers to its sheet by the `rId1` given
 * here.
 */
const relationships = (type: string, target: string) =>
  xml(
    `<Relationships xmlns="${formats}/package/2006/relationships"><Relationship Id="rId1" Type="${documentRelationships}/${type}" Target="${target}"/></Relationships>`,
  );

function cellXml(cell: Cell, reference: string): string {
  // Without a type the cell is numeric, so the text has to be a plain number such as -12.50; it
  // isn't checked here.
  if (typeof cell !== 'string') return `<c r="${reference}"><v>${escapeXmlText(cell.number)}</v></c>`;
  // Inline text needs no shared string table. "=1+1" stays text, as a formula would need an
  // element of its own, and the space attribute keeps blanks at the ends.
  return `<c r="${reference}" t="inlineStr"><is><t xml:space="preserve">${escapeXmlText(cell)}</t></is></c>`;
}

function sheetXml(rows: Cell[][]): string {
  const rowsXml = rows.map((row, index) => {
    const cells = row.map((cell, column) =>
      cellXml(cell, `${spreadsheetColumnName(column + 1)}${index + 1}`),
    );
    // An empty row is written too, and rows are numbered from 1: the 28th cell of the first row is
    // AB1.
    return `<row r="${index + 1}">${cells.join('')}</row>`;
  });
  return xml(`<worksheet xmlns="${spreadsheet}"><sheetData>${rowsXml.join('')}</sheetData></worksheet>`);
}

/** Spreadsheet programs call a file damaged whose sheet has one of these signs, or an apostrophe at an end. */
function cleanSheetName(name: string): string {
  const trimmed = (text: string) => text.replace(/^['\s]+|['\s]+$/g, '');
  // Trimmed again after the cut to 31 characters, which may leave a blank or an apostrophe at the
  // end. "a/b:c" becomes "a b c"; "??" leaves nothing and becomes Sheet1.
  return trimmed(trimmed(name.replace(/[:\\/?*[\]]/g, ' ')).slice(0, 31)) || 'Sheet1';
}

export function buildXlsxWorkbook(sheetName: string, rows: Cell[][]): Uint8Array<ArrayBuffer> {
  // Escaped only after it was shortened, or the cut could fall inside an entity such as `&amp;`.
  const name = escapeXmlText(cleanSheetName(sheetName));
  // A reader goes from the package relationships to the workbook and from there to the sheet. A
  // renamed part has to change in its entry name, its content type and the relationship that leads
  // to it.
  return buildStoredZip([
    [
      '[Content_Types].xml',
      xml(
        `<Types xmlns="${formats}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="${partType}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${partType}.worksheet+xml"/></Types>`,
      ),
    ],
    ['_rels/.rels', relationships('officeDocument', 'xl/workbook.xml')],
    [
      'xl/workbook.xml',
      xml(
        `<workbook xmlns="${spreadsheet}" xmlns:r="${documentRelationships}"><sheets><sheet name="${name}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
      ),
    ],
    ['xl/_rels/workbook.xml.rels', relationships('worksheet', 'worksheets/sheet1.xml')],
    ['xl/worksheets/sheet1.xml', sheetXml(rows)],
  ]);
}
