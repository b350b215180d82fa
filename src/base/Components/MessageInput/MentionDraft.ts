import { Mention } from '../../../im/MessageContent';

/** Somebody who can be mentioned. */
export interface Mentionable {
  uid: string;
  name: string;
}

/** A mention in the text: "@", the name and a blank stand at `start`. */
export interface PlacedMention {
  start: number;
  name: string;
  /** Unknown in a text that was kept as a draft. */
  uid?: string;
}

export const everybody: Mentionable = { uid: '-1', name: '所有人' };

const shown = (name: string) => `@${name} `;

/**
 * What is being written: the text as the text box shows it, and the mentions in it. They are followed by their
 * place, so that two people of one name stay apart and a name that was only typed mentions nobody.
 */
export class MentionDraft {
  text = '';
  mentions: PlacedMention[] = [];
  /** The mentions of earlier texts, to which the text box can go back. */
  private readonly past = new Map<string, PlacedMention[]>();

  /** The text has changed just before the caret. A mention stays as long as it is whole. */
  edit(text: string, caret: number): void {
    const before = this.text;
    const shorter = Math.min(before.length, text.length);
    let same = 0;
    const after = Math.min(shorter, text.length - caret);
    while (same < after && before.at(-1 - same) === text.at(-1 - same)) same++;
    const end = before.length - same;
    let start = 0;
    while (start < shorter - same && before[start] === text[start]) start++;

    const mentions: PlacedMention[] = [];
    for (const mention of this.mentions) {
      if (mention.start >= end) {
        mentions.push({ ...mention, start: mention.start + text.length - before.length });
      } else if (mention.start < start && text.startsWith(shown(mention.name), mention.start)) {
        mentions.push(mention);
      }
    }
    this.set(text, mentions);
  }

  /** The text box has gone back to an earlier text, or forward again. */
  restore(text: string): void {
    this.set(text, this.past.get(text) ?? []);
  }

  /** Marks mentions that have just been written into the text. */
  place(mentions: PlacedMention[]): void {
    this.set(
      this.text,
      [...this.mentions, ...mentions].sort((a, b) => a.start - b.start),
    );
  }

  clear(): void {
    this.text = '';
    this.mentions = [];
    this.past.clear();
  }

  /** The text as drafts keep it: mentions as "@[name] ". */
  markup(): string {
    let markup = '';
    let end = 0;
    for (const { start, name } of this.mentions) {
      markup += `${this.text.slice(end, start)}@[${name}] `;
      end = start + shown(name).length;
    }
    return markup + this.text.slice(end);
  }

  /** Whom the text mentions. A mention out of a draft means the one person of that name, if there is just one. */
  mentioned(members: Mentionable[]): Mention {
    const result = new Mention();
    for (const { uid, name } of this.mentions) {
      const namesakes = uid ? [] : [everybody, ...members].filter((member) => member.name === name);
      const found = uid ?? (namesakes.length === 1 ? namesakes[0]?.uid : undefined);
      if (found === everybody.uid) result.all = true;
      else if (found) result.uids.push(found);
    }
    if (result.all) result.uids = [];
    return result;
  }

  private set(text: string, mentions: PlacedMention[]): void {
    this.text = text;
    this.mentions = mentions;
    if (mentions.length > 0) this.past.set(text, mentions);
  }
}

/** Reads a text with mentions as "@[name] ". */
export function readMarkup(markup: string): { text: string; mentions: PlacedMention[] } {
  const mentions: PlacedMention[] = [];
  let text = '';
  let end = 0;
  for (const { 0: match, 1: name = '', index } of markup.matchAll(/@\[((?:(?!@\[).)+?)\] /g)) {
    text += markup.slice(end, index);
    mentions.push({ start: text.length, name });
    text += shown(name);
    end = index + match.length;
  }
  return { text: text + markup.slice(end), mentions };
}

/** The "@" before the caret that looks for somebody, and what it looks for. */
export function mentionQuery(
  { text, mentions }: Pick<MentionDraft, 'text' | 'mentions'>,
  caret: number,
): { start: number; keyword: string } | undefined {
  const match = /@([^\s@']*)$/.exec(text.slice(0, caret));
  if (!match || mentions.some(({ start }) => start === match.index)) return undefined;
  return { start: match.index, keyword: match[1] ?? '' };
}
