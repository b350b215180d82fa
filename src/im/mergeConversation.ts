import type { Conversation } from './Conversation';
import { type Message, MessageStatus } from './Message';

/** What a record held when the list was asked for, and what has arrived in it since. */
export interface Before {
  unread: number;
  lastMessage?: Message;
  /** Sequences of the messages that raised the unread count since. */
  arrived: number[];
}

/**
 * Brings `record` up to date with the service's answer. The answer may be older than what this page has
 * seen meanwhile, so whatever changed since the question wins.
 */
export function mergeConversation(
  record: Conversation,
  answer: Conversation,
  before: Before,
  isOpen: boolean,
): void {
  const answerSeq = answer.lastMessage?.messageSeq ?? 0;
  const knownSeq = record.newestSeq;
  Object.assign(record.extra, answer.extra);

  // The view of an open chat counts by what has been seen.
  if (!isOpen && record.unread === before.unread + before.arrived.length) {
    record.unread = answer.unread + before.arrived.filter((seq) => seq > answerSeq).length;
  }
  if (isOpen && knownSeq > 0 && answerSeq > knownSeq) {
    record.listed = { seq: answerSeq, unread: answer.unread };
  }

  const last = record.lastMessage;
  const hasArrived = last?.status !== MessageStatus.Fail;
  if (last && answer.lastMessage && hasArrived && isSame(last, answer.lastMessage)) {
    refresh(last, answer.lastMessage);
  } else if (
    (answerSeq > knownSeq && !failedAfter(last, answer.lastMessage)) ||
    (last === before.lastMessage && !isUnsent(last))
  ) {
    record.lastMessage = answer.lastMessage;
    record.timestamp = answer.timestamp;
  }
  record.timestamp = Math.max(record.timestamp, answer.timestamp);
  record.newestSeq = Math.max(knownSeq, answerSeq);
}

/** On its way, or refused: the service doesn't know it. */
export function isUnsent(message: Message | undefined): boolean {
  return message?.messageSeq === 0;
}

/** What wasn't sent is the last message of its chat until somebody writes a later one. */
export function failedAfter(failed: Message | undefined, other: Message | undefined): boolean {
  if (failed?.status !== MessageStatus.Fail || !other || isSame(failed, other)) return false;
  return isWrittenAfter(failed, other);
}

/** Of a message that the service doesn't know. Its time alone may be wrong: clocks are put right. */
export function isWrittenAfter(unsent: Message, other: Message): boolean {
  const isNext = other.clientSeq > 0 && other.clientSeq < unsent.clientSeq;
  if (isUnsent(other)) return isNext;
  if (other.messageSeq <= unsent.writtenAfter) return true;
  return unsent.timestamp === other.timestamp ? isNext : unsent.timestamp > other.timestamp;
}

function isSame(one: Message, other: Message): boolean {
  return one.clientMsgNo !== '' && one.clientMsgNo === other.clientMsgNo;
}

/** Views hold the record, so it takes over what happened to the message. */
export function refresh(message: Message, answer: Message): void {
  message.isDeleted = answer.isDeleted;
  const { revoke, revoker, extraVersion } = message.remoteExtra;
  if (answer.remoteExtra.extraVersion < extraVersion) return;
  message.remoteExtra = answer.remoteExtra;
  if (revoke && !answer.remoteExtra.revoke) Object.assign(message.remoteExtra, { revoke, revoker });
}
