/*
 * Draws a screenshot notice as one line; the content's tip is worked out afresh at each drawing.
 */
import type { ScreenshotContent } from '../Contents/ScreenshotContent';
import { MessageCell } from '../MessageCell';
import { NoticeClass } from '../styleNames';
import './noticeCells.css';

export class ScreenshotCell extends MessageCell {
  override render() {
    const { tip } = this.props.message.content as ScreenshotContent;
    return <div className={NoticeClass.line}>{tip}</div>;
  }
}
