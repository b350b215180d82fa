/** The sticker store: two sets, drawn by `make/stickers.ts`. */

const set = (category: string, title: string, desc: string, names: [file: string, text: string][]) => ({
  category,
  title,
  desc,
  cover: `file/sample/sticker-${category}.png`,
  stickers: names.map(([file, text]) => ({
    path: `file/sample/${category}-${file}.json`,
    placeholder: `[${text}]`,
  })),
});

/**
 * The category is part of each path: the pair 'hello', '你好' under 'voice' becomes
 * file/sample/voice-hello.json with the placeholder [你好], beside the cover
 * file/sample/sticker-voice.png. Renaming either needs files to match.
 */
export const stickerSets = [
  set('voice', '声波小岛', '会说话的小音柱', [
    ['hello', '你好'],
    ['cheer', '好耶'],
    ['sleepy', '困了'],
    ['heart', '爱心'],
  ]),
  set('tea', '茶话会', '坐下来，喝杯茶', [
    ['steam', '喝茶'],
    ['clink', '干杯'],
    ['star', '点赞'],
    ['moon', '晚安'],
  ]),
];
