/*
 * Shows a button for a failed message and, while asks is true, a small dialog anchored to that
 * button. Only the yes button calls onResend; the no button and a dismissal just close the dialog.
 */
import { Button } from 'antd';
import { useRef, useState } from 'react';
import { beside } from '../Components/Layer/beside';
import { Layer } from '../Components/Layer/Layer';
import { Icon } from '../Components/Look/Icon';
import '../Components/Layer/arrow.css';

/**
 * Made once outside the component, so the layer gets the same function on each render.
 */
const place = beside({ side: 'top', align: 'center', gap: 8 });

/** The mark of a message that didn't go out; asks before it sends it again. */
export function ResendMark({ onResend }: { onResend: () => void }) {
  const mark = useRef<HTMLButtonElement>(null);
  const [asks, setAsks] = useState(false);
  const close = () => setAsks(false);
  // The dialog is told to close before the message is handed over, so it goes away even if
  // onResend throws.
  const resend = () => {
    close();
    onResend();
  };
  return (
    <>
      <button
        ref={mark}
        type="button"
        className="messageFail"
        aria-label="发送失败，重新发送"
        aria-haspopup="dialog"
        onClick={() => setAsks(!asks)}
      >
        <Icon name="fail-solid" size={20} />
      </button>
      {asks && (
        <Layer
          anchor={mark}
          place={place}
          role="dialog"
          label="是否重新发送"
          className="zr-resend zr-layer-arrow"
          focus="first"
          followsAnchor
          holdTab
          onDismiss={close}
        >
          是否重新发送
          <div className="zr-resend-buttons">
            <Button size="small" type="primary" onClick={resend}>
              是
            </Button>
            <Button size="small" onClick={close}>
              否
            </Button>
          </div>
        </Layer>
      )}
    </>
  );
}
