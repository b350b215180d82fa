import { DefaultEmojiService } from './EmojiService';

export enum PartType {
  text = 0,
  emoji = 1,
  mention = 2,
  link = 3,
}

/** A piece of a text message. */
export class Part {
  constructor(
    readonly type: PartType,
    readonly text: string,
    /** Of a mention: whom it means, when known. */
    readonly data?: { uid?: string },
  ) {}
}

const mentionPattern = /@[A-Za-z0-9_\u4E00-\u9FA5]+/;
const linkPattern =
  /(?:(?:https?|ftp):\/\/|www\.)[A-Za-z0-9_-]+(?:\.[A-Za-z0-9_-]+)+(?:[A-Za-z0-9_\-.,@?^=%&;:/~+#]*[A-Za-z0-9_\-@?^=%&;/~+#])?/;

/** Far more than the composer lets through. What is beyond isn't drawn: it would hold up everybody who opens the chat. */
const MOST_PARTS = 1000;
const LONGEST_TEXT = 10_000;

/** Cuts a text into what is drawn differently. The mentioned users belong to the mentions in their order. */
export function splitText(whole: string, mentionUIDs: string[] = []): Part[] {
  const text = whole.length > LONGEST_TEXT ? `${whole.slice(0, LONGEST_TEXT)}…` : whole;
  let parts = [new Part(PartType.text, text)];
  if (mentionUIDs.length > 0) {
    let index = 0;
    parts = cut(parts, mentionPattern, (match) => {
      const uid = mentionUIDs[index++];
      return new Part(PartType.mention, match, uid ? { uid } : {});
    });
  }
  const emojiPattern = DefaultEmojiService.shared.emojiRegExp();
  parts = cut(parts, emojiPattern, (match) => new Part(PartType.emoji, match));
  return cut(parts, linkPattern, (match) => new Part(PartType.link, match));
}

/** Takes the matches out of the text parts; all other parts stay. */
function cut(parts: Part[], pattern: RegExp, toPart: (match: string) => Part): Part[] {
  const result: Part[] = [];
  for (const part of parts) {
    if (part.type !== PartType.text) {
      result.push(part);
      continue;
    }
    let rest = part.text;
    while (rest) {
      const match = result.length < MOST_PARTS ? pattern.exec(rest) : null;
      const before = match ? rest.substring(0, match.index) : rest;
      if (before) result.push(new Part(PartType.text, before));
      if (!match) break;
      result.push(toPart(match[0]));
      rest = rest.substring(match.index + match[0].length);
    }
  }
  return result;
}
