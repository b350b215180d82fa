import { type ReactElement, useEffect } from 'react';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';
import { type RouteContext, RouteContextConfig } from './Route';

function Page({ view, onGone }: { view: ReactElement; onGone: () => void }) {
  useEffect(() => onGone, [onGone]);
  return view;
}

/**
 * Opens a page with a finish button, which is disabled until the page enables it. The page closes once `finish`
 * has succeeded; a failure is shown, and the page stays as it is.
 */
export function pushFinishPage(
  context: RouteContext,
  view: ReactElement,
  finish: () => Promise<unknown>,
  title?: string,
): void {
  let left = false;
  const leave = () => {
    left = true;
  };
  const onFinish = async () => {
    context.loading(true);
    try {
      await finish();
      // Who went back meanwhile may have opened another page, which must not close in its place.
      if (!left) context.pop();
    } catch (failure) {
      const told = failureMessage(failure, '保存失败，请重试');
      // Whoever has gone on no longer sees what it is about.
      toast.error(left && title ? `${title}：${told}` : told);
    } finally {
      if (!left) context.loading(false);
    }
  };
  const canPop = () => {
    leave();
    return true;
  };
  context.push(
    <Page view={view} onGone={leave} />,
    new RouteContextConfig({
      title,
      showFinishButton: true,
      onFinishContext: (button) => button.disable(true),
      onFinish,
      canPop,
    }),
  );
}
