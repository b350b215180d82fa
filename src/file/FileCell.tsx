/*
 * Draws a file message as one button with its name, size and type picture; a click hands the url
 * and name to `openFile`. The name is split in two, so that the stem has an element of its own and
 * the extension stands outside it.
 */
import { FileTypePicture } from '../base/Components/Look/FileTypePicture';
import { MessageBase } from '../base/Messages/MessageBase';
import { MessageCell } from '../base/Messages/MessageCell';
import { MessageTail } from '../base/Messages/MessageTail';
import { openFile } from '../base/Service/openFile';
import { FileHelper } from '../base/Utils/FileHelper';
import type { FileContent } from './FileContent';
import './fileCell.css';

/**
 * Kept outside the class so that every render passes the same object.
 */
const bubbleStyle = { padding: 0 };

export class FileCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    const { name, size } = message.content as FileContent;
    const [stem, extension] = nameParts(name);
    return (
      <MessageBase message={message} context={context} bubbleStyle={bubbleStyle}>
        <button type="button" className="zr-message-file" title={name} onClick={this.open}>
          <span className="zr-message-file-text">
            <span className="zr-message-file-name">
              <span>{stem}</span>
              {extension}
            </span>
            <span className="zr-message-file-facts">
              <span>{FileHelper.getFileSizeFormat(size)}</span>
              <MessageTail message={message} />
            </span>
          </span>
          <FileTypePicture className="zr-message-file-type" name={name} />
        </button>
      </MessageBase>
    );
  }

  /**
   * An arrow field, so that `this` is still the cell when the button calls it.
   */
  private readonly open = () => {
    const { url, name } = this.props.message.content as FileContent;
    openFile(url, name);
  };
}

/** A long name loses its middle, so that its end still tells what it is. */
function nameParts(name: string): [stem: string, extension: string] {
  // If this gives `pdf` for `report.pdf`, `end` is 10 - 3 = 7 and the parts are `report.` and
  // `pdf`.
  const { length } = FileHelper.getFileExt(name);
  // What is longer is no extension, but the rest of a name with a dot in it.
  const end = length > 8 ? name.length : name.length - length;
  // With no extension, or one longer than 8, `end` is the full length and the second part is
  // empty.
  return [name.slice(0, end), name.slice(end)];
}
