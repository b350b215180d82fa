import './pictureMark.css';

/** Says on a picture what it stands for. The picture's frame is what it is placed in. */
export function PictureMark({ text }: { text: string }) {
  return <span className="zr-picture-mark">{text}</span>;
}
