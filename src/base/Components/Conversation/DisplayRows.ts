import { Message } from '../../../im/Message';
import { HistorySplitContent } from '../../Messages/Contents/HistorySplitContent';
import { TimeContent } from '../../Messages/Contents/TimeContent';
import { MessageWrap } from '../../Service/Model';

/** The rows as they are shown: with dates and the line above what is new, each linked to its neighbours. */
export class DisplayRows {
  /** By the row below. Kept from one building to the next, so that nothing is drawn again without need. */
  private readonly dateRows = new WeakMap<MessageWrap, MessageWrap>();
  private divider?: MessageWrap;

  /** `readUpTo` is the last message above the line; 0 for no line. */
  build(rows: MessageWrap[], readUpTo: number): MessageWrap[] {
    let lastRead = readUpTo > 0 ? rows.findLastIndex((row) => isUpTo(row, readUpTo)) : -1;
    // Whoever has written since has read so far, also when the service didn't hear of it.
    while (lastRead >= 0 && rows[lastRead + 1]?.send) lastRead += 1;
    const dividerAt = lastRead < rows.length - 1 ? lastRead + 1 : 0;
    const display: MessageWrap[] = [];
    let day = { start: 0, end: 0 };
    rows.forEach((row, index) => {
      const isSameDay = row.timestamp >= day.start && row.timestamp < day.end;
      if (!isSameDay) day = dayOf(row.timestamp);
      if (dividerAt > 0 && index === dividerAt) display.push(this.dividerRow());
      else if (!isSameDay) display.push(this.dateRow(row));
      display.push(row);
    });
    display.forEach((row, index) => {
      row.preMessage = display[index - 1];
      row.nextMessage = display[index + 1];
    });
    return display;
  }

  private dateRow(below: MessageWrap): MessageWrap {
    const known = this.dateRows.get(below);
    if (known?.timestamp === below.timestamp) return known;
    const message = new Message();
    message.timestamp = below.timestamp;
    message.clientMsgNo = String(below.timestamp);
    message.content = new TimeContent(below.timestamp);
    const row = new MessageWrap(message);
    this.dateRows.set(below, row);
    return row;
  }

  private dividerRow(): MessageWrap {
    if (!this.divider) {
      const message = new Message();
      message.timestamp = Date.now() / 10000;
      message.clientMsgNo = `split-${message.timestamp}`;
      message.content = new HistorySplitContent();
      this.divider = new MessageWrap(message);
    }
    return this.divider;
  }
}

function isUpTo({ messageSeq }: MessageWrap, seq: number): boolean {
  return messageSeq > 0 && messageSeq <= seq;
}

/** The local day of a time, all in seconds. */
function dayOf(seconds: number): { start: number; end: number } {
  const time = new Date(seconds * 1000);
  const [year, month, day] = [time.getFullYear(), time.getMonth(), time.getDate()];
  return {
    start: new Date(year, month, day).getTime() / 1000,
    end: new Date(year, month, day + 1).getTime() / 1000,
  };
}
