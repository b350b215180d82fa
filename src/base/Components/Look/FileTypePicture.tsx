import { assetURL } from '../../Utils/assetURL';
import { FileHelper } from '../../Utils/FileHelper';

interface FileTypePictureProps {
  /** The file's name; one without gets the picture of any file. */
  name: string;
  className?: string;
  alt?: string;
}

/** The drawing that stands for a file's type, on a ground of the type's colour. */
export function FileTypePicture({ name, className, alt = '' }: FileTypePictureProps) {
  const { icon } = FileHelper.getFileIconInfo(name || 'file')!;
  return <img className={className} src={assetURL(icon)} alt={alt} draggable={false} />;
}
