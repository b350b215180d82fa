import { pushFinishPage } from '../../Service/pushFinishPage';
import type { RouteContext } from '../../Service/Route';
import { InputEdit } from './InputEdit';

export interface InputEditOptions {
  /** What is edited; the page's title says it. */
  subject?: string;
  /** Said below the field. */
  hint?: string;
  maxCount?: number;
  allowEmpty?: boolean;
  /** Without it the text has one line. */
  allowWrap?: boolean;
}

/** Opens a page that edits one text. It stays open, with the text, when `save` fails. */
export function inputEditPush(
  context: RouteContext,
  current: string,
  save: (text: string) => Promise<unknown>,
  { subject = '备注', hint, maxCount, allowEmpty, allowWrap }: InputEditOptions = {},
): void {
  let text = current;
  const change = (changed: string, overLimit: boolean) => {
    text = changed;
    context.disable(overLimit || (!allowEmpty && !text));
  };
  pushFinishPage(
    context,
    <InputEdit
      subject={subject}
      defaultValue={current}
      placeholder={hint}
      maxCount={maxCount}
      allowWrap={allowWrap}
      onChange={change}
    />,
    () => save(text),
    `设置${subject}`,
  );
}
