/*
 * Shows the type picture, name and size of one file inside a `PictureDialog`. It holds no state:
 * its owner decides through `open` and `file`, and acts on the callbacks.
 */
import { FileTypePicture } from '../base/Components/Look/FileTypePicture';
import { PictureDialog } from '../base/Components/Toolbars/PictureDialog';
import { FileHelper } from '../base/Utils/FileHelper';
import './filePreviewDialog.css';

interface FilePreviewDialogProps {
  open: boolean;
  /** It stays while the dialog fades out. */
  file?: File;
  onSend: () => void;
  onClose: () => void;
  /**
   * Apart from `onClose`, which asks the owner to set `open` to false. `FileSendToolbar` uses this
   * one to offer the next waiting file.
   */
  onClosed: () => void;
}

/** Tells which file is about to be sent. */
export function FilePreviewDialog({ open, file, onSend, onClose, onClosed }: FilePreviewDialogProps) {
  // Without a file `canSend` is false and the body is left out, as name and size have nothing to
  // come from.
  return (
    <PictureDialog
      open={open}
      title="发送文件"
      canSend={!!file}
      maskClosable
      onSend={onSend}
      onClose={onClose}
      onClosed={onClosed}
    >
      {file && (
        <div className="zr-file-preview">
          <FileTypePicture className="zr-file-preview-type" name={file.name} />
          <div className="zr-file-preview-text">
            <div className="zr-file-preview-name">{file.name}</div>
            <div className="zr-file-preview-size">{FileHelper.getFileSizeFormat(file.size)}</div>
          </div>
        </div>
      )}
    </PictureDialog>
  );
}
