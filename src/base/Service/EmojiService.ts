/**
 * Every emoji that the app draws as a picture of its own. The place in this list names the picture, and messages
 * from other clients are drawn by it too: never reorder it, and add only at its end.
 * Run `npx tsx tools/emojiPictures.ts` after a change.
 */
const EMOJI =
  '😀 😃 😄 😁 😆 😅 😂 🤣 🥲 ☺️ 😊 😇 🙂 🙃 😉 😌 😍 🥰 😘 😗 😙 😚 😋 😛 😝 😜 🤪 🤨 🧐 🤓 😎 🥸 🤩 🥳 😏 😒 😞 😔 😟 😕 🙁 ☹️ 😣 😖 😫 😩 🥺 😢 😭 😤 😠 😡 🤬 🤯 😳 🥵 🥶 😱 😨 😰 😥 😓 🤗 🤔 🤭 🤫 🤥 😶 😐 😑 😬 🙄 😯 😦 😧 😮 😲 🥱 😴 🤤 😪 😵 🤐 🥴 🤢 🤮 🤧 😷 🤒 🤕 🤑 🤠 😈 👿 👹 👺 🤡 💩 👻 💀 ☠️ 👽 👾 🤖 🎃 😺 😸 😹 😻 😼 😽 🙀 😿 😾 👋 🤚 🖐 ✋ 🖖 👌 🤌 🤏 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 🖕 👇 ☝️ 👍 👎 ✊ 👊 🤛 🤜 👏 🙌 👐 🤲 🤝 🙏 ✍️ 💪 🦾 🦶 👂 👃 💋'.split(
    ' ',
  );

/** Neither a skin tone (U+1F3FB to U+1F3FF) nor a joiner follows. */
const ALONE = '(?!\uD83C[\uDFFB-\uDFFF]|\uFE0F?\u200D)';

export interface Emoji {
  /** The emoji's text. */
  key: string;
  /** The key of its picture. */
  name: string;
  /** Path of its picture; load it through `assetURL`. */
  image: string;
}

export class DefaultEmojiService {
  static readonly shared = new DefaultEmojiService();

  private readonly imageKeys = new Map(EMOJI.map((text, index) => [text, `0_${index}`]));
  private pattern?: RegExp;

  /** Finds the first emoji of a text. One with a skin tone, or joined to others, is another and has no picture here. */
  emojiRegExp(): RegExp {
    this.pattern ??= new RegExp(`(?<!\u200D)(?:${[...this.imageKeys.keys()].join('|')})${ALONE}`);
    return this.pattern;
  }

  /** "" for an emoji without a picture. */
  getImage(emoji: string): string {
    const key = this.imageKeys.get(emoji);
    return key ? this.getImageWithKey(key) : '';
  }

  getImageWithKey(key: string): string {
    return `./emoji/${key}.png`;
  }

  getAllEmoji(): Emoji[] {
    return Array.from(this.imageKeys, ([key, name]) => ({ key, name, image: this.getImageWithKey(name) }));
  }
}
