/**
 * Sorts files by the extension in their name, picks the picture and colour that stand for the
 * type, and writes byte counts as short text. The extension is cut off in lower case, looked up in
 * the lists and then in a switch, and the type found selects an entry of ICONS. Only the name is
 * read, never the content. The icon objects are built once at load and shared by all callers.
 */
export enum FileType {
  Unkown = 0,
  Word = 1,
  Image = 2,
  Excel = 3,
  PPT = 4,
  PDF = 5,
  ZIP = 6,
  RAR = 7,
}

export interface FileIconInfo {
  /** Path of a built-in picture that brings its own ground; load it through `assetURL`. */
  icon: string;
  /** Colour that stands for the type beside the picture. */
  color: string;
}

const iconInfo = (name: string, color: string): FileIconInfo => ({
  icon: `./assets/file-types/${name}.png`,
  color,
});

const OTHER_FILE = iconInfo('file', 'rgb(255, 182, 24)');
const ICONS: Partial<Record<FileType, FileIconInfo>> = {
  [FileType.Word]: iconInfo('word', 'rgb(73, 126, 247)'),
  [FileType.Excel]: iconInfo('excel', 'rgb(39, 204, 163)'),
  [FileType.PPT]: iconInfo('ppt', 'rgb(255, 182, 24)'),
  [FileType.PDF]: iconInfo('pdf', 'rgb(255, 91, 16)'),
  [FileType.ZIP]: iconInfo('zip', 'rgb(234, 156, 112)'),
  [FileType.RAR]: iconInfo('rar', 'rgb(245, 180, 80)'),
};

const KB = 1024;
const MB = KB * 1024;
const GB = MB * 1024;

// biome-ignore lint/complexity/noStaticOnlyClass: features call it by this name
export class FileHelper {
  static readonly imgExt = ['.png', '.jpg', '.jpeg', '.bmp', '.gif'];
  static readonly docExt = ['.doc', '.docx'];
  static readonly xlsExt = ['.xls', '.xlsx'];

  /** From the last dot on, in lower case; "" without a dot. */
  static getFileExt(fileName: string): string {
    const dot = fileName.lastIndexOf('.');
    // 'a.tar.gz' gives '.gz': the last dot alone counts.
    return dot < 0 ? '' : fileName.slice(dot).toLowerCase();
  }

  static getFileType(fileName: string): FileType | undefined {
    const extension = FileHelper.getFileExt(fileName);
    if (FileHelper.imgExt.includes(extension)) return FileType.Image;
    if (FileHelper.docExt.includes(extension)) return FileType.Word;
    if (FileHelper.xlsExt.includes(extension)) return FileType.Excel;
    switch (extension) {
      case '.ppt':
        return FileType.PPT;
      case '.pdf':
        return FileType.PDF;
      case '.zip':
        return FileType.ZIP;
      case '.rar':
        return FileType.RAR;
      default:
        return undefined;
    }
  }

  static getFileIconInfo(fileName: string): FileIconInfo | undefined {
    if (!fileName) return undefined;
    const type = FileHelper.getFileType(fileName);
    // An image has a type but no entry in ICONS, so it ends at OTHER_FILE just as an unknown
    // extension does.
    return (type !== undefined && ICONS[type]) || OTHER_FILE;
  }

  /**
   * A unit begins exactly at its power of 1024: 1023 stays '1023 B', 1024 becomes '1.00 KB'. The
   * unit is chosen before toFixed rounds.
   */
  static getFileSizeFormat(bytes: number): string {
    if (bytes < KB) return `${bytes} B`;
    if (bytes < MB) return `${(bytes / KB).toFixed(2)} KB`;
    if (bytes < GB) return `${(bytes / MB).toFixed(2)} M`;
    return `${(bytes / GB).toFixed(2)}G`;
  }
}
