import { Modal } from 'antd';
import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { ABOVE_ALL } from '../../base/Components/Look/aboveAll';
import { Guard } from '../../base/Components/Look/Guard';
import { KitProvider } from '../../base/Components/Look/KitProvider';
import { unseenTitle } from '../../base/Components/Look/unseenTitle';
import './callPieces.css';

let root: Root | undefined;
/** It stays while the dialog fades out. */
let shown: ReactNode;

/** Where the focus goes once the dialog has closed, should what had it be gone. */
let refocus = () => {};

/**
 * The dialog of calls, in a root of its own: a call can come at any time, and whatever is open by then has to be
 * there afterwards as the user left it.
 */
export function showCallModal(view: ReactNode, back = () => {}): void {
  shown = view;
  refocus = back;
  draw(true);
}

export function hideCallModal(): void {
  if (root) draw(false);
}

function draw(open: boolean): void {
  root ??= createRoot(document.createElement('div'));
  root.render(
    <KitProvider>
      <Modal
        className="zr-call-modal"
        title={unseenTitle('通话')}
        open={open}
        width="fit-content"
        centered
        closable={false}
        footer={null}
        zIndex={ABOVE_ALL}
        destroyOnHidden
        // The kit's own turn comes first.
        afterClose={() => setTimeout(() => refocus())}
      >
        <Guard>{shown}</Guard>
      </Modal>
    </KitProvider>,
  );
}
