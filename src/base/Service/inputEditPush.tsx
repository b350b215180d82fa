import { InputEdit } from '../Components/Form/InputEdit';
import { toast } from '../Components/Look/toast';
import { failureMessage } from './Failure';
import { type RouteContext, RouteContextConfig } from './Route';

export interface InputEditOptions {
  /** Said below the field. */
  hint?: string;
  maxCount?: number;
  allowEmpty?: boolean;
  /** Without it the text has one line. */
  allowWrap?: boolean;
}

/**
 * Opens a page that edits one text. It closes once `save` has succeeded; a failure is shown, and the page
 * stays with the text.
 */
export function inputEditPush(
  context: RouteContext,
  current: string,
  save: (text: string) => Promise<unknown>,
  { hint, maxCount, allowEmpty = false, allowWrap }: InputEditOptions = {},
): void {
  let text = current;
  let left = false;

  const change = (changed: string, overLimit: boolean) => {
    text = changed;
    context.disable(overLimit || (!allowEmpty && !text));
  };
  const finish = async () => {
    context.loading(true);
    try {
      await save(text);
      // Who went back meanwhile may have opened another page, which must not close in its place.
      if (!left) context.pop();
    } catch (failure) {
      toast.error(failureMessage(failure));
    } finally {
      context.loading(false);
    }
  };

  context.push(
    <InputEdit
      defaultValue={current}
      placeholder={hint}
      maxCount={maxCount}
      allowWrap={allowWrap}
      onChange={change}
    />,
    new RouteContextConfig({
      showFinishButton: true,
      onFinishContext: (button) => button.disable(true),
      onFinish: finish,
      canPop: () => {
        left = true;
        return true;
      },
    }),
  );
}
