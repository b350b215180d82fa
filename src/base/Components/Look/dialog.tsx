import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { failureMessage } from '../../Utils/Failure';
import { heardSoon } from '../../Utils/heardSoon';
import { noteFocus } from '../../Utils/noteFocus';
import { ConfirmDialog, type ConfirmDialogProps } from './ConfirmDialog';
import { KitProvider } from './KitProvider';
import { toast } from './toast';

export interface DialogOptions
  extends Pick<ConfirmDialogProps, 'title' | 'icon' | 'okText' | 'cancelText' | 'danger'> {
  content?: ReactNode;
  /** Gets the focus when the question is answered with no. By default it goes back to where it was. */
  stayAt?: Element | null;
  /** What the button does. The dialog waits for it; when it fails, it says why and stays open. */
  onOk?: () => unknown;
}

/** Opens a dialog in a root of its own; resolves with whether it was confirmed. */
function ask({ content, onOk, stayAt, ...look }: DialogOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const root = createRoot(document.createElement('div'));
    // The dialog gives the focus back to what opened it, which may have been deleted by then.
    const refocus = noteFocus();
    let stays = false;
    const end = () => {
      root.unmount();
      if (stays && stayAt?.isConnected) (stayAt as HTMLElement).focus({ preventScroll: true });
      else refocus();
    };
    const draw = (open: boolean, busy: boolean) =>
      root.render(
        <KitProvider>
          <ConfirmDialog
            {...look}
            open={open}
            busy={busy}
            onOk={confirm}
            onCancel={() => close(false)}
            afterClose={() => setTimeout(end)}
          >
            {content}
          </ConfirmDialog>
        </KitProvider>,
      );
    const close = (confirmed: boolean) => {
      stays = !confirmed;
      draw(false, false);
      resolve(confirmed);
    };
    const confirm = async () => {
      try {
        const result = onOk?.();
        if (result instanceof Promise) {
          draw(true, true);
          await heardSoon(result);
        }
        close(true);
      } catch (error) {
        draw(true, false);
        toast.error(failureMessage(error, '操作失败'));
      }
    };
    draw(true, false);
  });
}

/** Dialogs that any code can raise, services included. */
export const dialog = {
  /** Asks with two buttons; resolves with true when the user agreed. */
  confirm: (options: DialogOptions): Promise<boolean> => ask(options),
  /** Tells something that must not be missed, with one button. */
  alert: async (options: DialogOptions): Promise<void> => {
    await ask({ icon: 'info', ...options, cancelText: '' });
  },
  /** A friendly hint in the product's standard wording. */
  notice: async (text: ReactNode): Promise<void> => {
    await ask({ title: '温馨提示', content: text, okText: '知道了', cancelText: '' });
  },
};
