import type { MessageWrap } from '../Service/Model';

/** Margins of a row's side column in px. */
export interface Spacing {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

type Neighbour = Pick<MessageWrap, 'fromUID' | 'revoke'>;
type Row = Pick<MessageWrap, 'fromUID' | 'send'> & { preMessage?: Neighbour; nextMessage?: Neighbour };

/** True when the row above is of the same sender. Date rows have no sender, so they end a run. */
export function isContinuing(row: Row): boolean {
  return row.preMessage?.fromUID === row.fromUID;
}

/** Bubbles of one run stand close together; runs stand apart, and so does the notice of a message taken back. */
export function runSpacing(row: Row): Spacing {
  const { preMessage, nextMessage, fromUID } = row;
  const continuing = isContinuing(row);
  let bottom = 20;
  if (continuing) bottom = 0;
  else if (preMessage && nextMessage?.fromUID === fromUID) bottom = 0;
  if (nextMessage && (nextMessage.revoke || nextMessage.fromUID !== fromUID)) bottom = 20;
  return {
    top: continuing && !preMessage?.revoke ? 5 : 0,
    right: row.send ? 10 : 0,
    bottom,
    left: row.send ? 0 : 20,
  };
}
