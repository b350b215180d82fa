import { Button, Modal } from 'antd';
import { type ReactNode, useEffect, useRef } from 'react';
import { WhenOpened } from '../Look/WhenOpened';
import './pictureDialog.css';

interface PictureDialogProps {
  open: boolean;
  title: string;
  /** The picture, and what there is to say about it. */
  children: ReactNode;
  canSend: boolean;
  sending?: boolean;
  /** Whether a click beside the dialog closes it. */
  maskClosable: boolean;
  onSend: () => void;
  onClose: () => void;
  /** Once it is out of sight, however it was closed. */
  onClosed?: () => void;
}

/** Shows a picture before it is sent. */
export function PictureDialog(props: PictureDialogProps) {
  const { open, title, children, canSend, sending = false, maskClosable, onSend, onClose, onClosed } = props;
  const sendButton = useRef<HTMLButtonElement>(null);
  // Pasting a picture and pressing Enter sends it, whichever is ready first: the picture or the dialog.
  useEffect(() => {
    if (canSend) sendButton.current?.focus();
  }, [canSend]);
  return (
    <WhenOpened open={open}>
      {(isOpen) => (
        <Modal
          className="zr-picture-dialog"
          title={title}
          open={isOpen}
          width={480}
          centered
          closable={{ disabled: sending }}
          keyboard={!sending}
          mask={{ closable: maskClosable }}
          onCancel={onClose}
          afterOpenChange={(isOpen) => (isOpen ? sendButton.current?.focus() : onClosed?.())}
          footer={
            <>
              <Button disabled={sending} onClick={onClose}>
                取消
              </Button>
              <Button ref={sendButton} type="primary" disabled={!canSend} loading={sending} onClick={onSend}>
                发送
              </Button>
            </>
          }
        >
          {children}
        </Modal>
      )}
    </WhenOpened>
  );
}
