import type { ReactElement } from 'react';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';
import { type RouteContext, RouteContextConfig } from './Route';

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
  const onFinish = async () => {
    context.loading(true);
    try {
      await finish();
      // Who went back meanwhile may have opened another page, which must not close in its place.
      if (!left) context.pop();
    } catch (failure) {
      toast.error(failureMessage(failure, '保存失败，请重试'));
    } finally {
      if (!left) context.loading(false);
    }
  };
  const canPop = () => {
    left = true;
    return true;
  };
  context.push(
    view,
    new RouteContextConfig({
      title,
      showFinishButton: true,
      onFinishContext: (button) => button.disable(true),
      onFinish,
      canPop,
    }),
  );
}
