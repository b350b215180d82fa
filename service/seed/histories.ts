/*
 * Holds the sample data as plain values: the chats, what 知夏 has kept, and stock phrases for a
 * group with a long history. Pictures, recordings, films and files that occur several times are
 * built once at the top and used by reference in the lists below. Nothing here is sent or stored;
 * lines carry no time or id of their own, only their place in a chat and how long ago its last
 * line was said. Therefore the order of lines is part of the data.
 */
import { MessageContentTypeConst } from '../../src/base/Service/Const.ts';
import { ChannelTypePerson, ContentType, type Payload } from '../../src/im/wire.ts';
import { type SeedName, uidOf } from './people.ts';

/** What the sample people have said so far. Each chat is told from its first line to its last. */

/** An answer to the line so many before it, or a bundle of so many lines before it. */
export type Reference = { answers: number; content: string } | { bundles: number };
export type Said = [who: SeedName, what: string | Payload | Reference];

/**
 * With unread, the last lines count, so it must not reach back to a line of 知夏's own. In g_880367
 * it is 12 of 16 lines: the first four are read, and hers is the third. Left out, as in most
 * chats, the whole chat is read.
 */
export interface History {
  /** The group's number, or the two who talk. */
  chat: string | [SeedName, SeedName];
  /** How long ago the last line was said. */
  minutesAgo: number;
  /** How many of the last lines 知夏 hasn't read. */
  unread?: number;
  /**
   * Adding or removing a line in the middle shifts what an answer or a bundle after it points to,
   * so its number has to be counted again.
   */
  said: Said[];
}

/**
 * Both lists of type numbers under one name. Where they share a key, the one from Const.ts wins,
 * being spread last.
 */
const Type = { ...ContentType, ...MessageContentTypeConst };
/**
 * A relative path, so each name used below needs a sample file of that name to be served under it.
 */
const file = (name: string) => `file/sample/${name}`;

/**
 * Used in two chats, as are several of the payloads here. All places share the one object, so
 * changing it for one of them would change it for the others.
 */
const sunset: Payload = { type: Type.image, url: file('sunset.jpg'), width: 1280, height: 720 };
/**
 * Upright, unlike the sunset, while tea is square: between them the three cover the shapes that a
 * picture in a chat can have.
 */
const poster: Payload = { type: Type.image, url: file('poster.jpg'), width: 900, height: 1280 };
const tea: Payload = { type: Type.image, url: file('tea.jpg'), width: 960, height: 960 };
const gif: Payload = { type: Type.gif, url: file('beat.gif'), width: 240, height: 180 };
/**
 * The length is written here and not read from the recording, so exchanging the file means
 * changing timeTrad and the waveform along with it.
 */
const shortVoice: Payload = {
  type: Type.voice,
  url: file('voice-short.amr'),
  timeTrad: 3,
  waveform: 'OkhCaYGAZpabbo6QcnF4aWBwYnucmVpgYUMAAEvv/95ja2VYbWpFZg==',
};
const longVoice: Payload = {
  type: Type.voice,
  url: file('voice-long.amr'),
  timeTrad: 12,
  waveform: 'cZudlYeqZ/RnfNHAfp6PpYitjP9hdtO+dpuZoICll/FnfcmUfaKWqw==',
};
/**
 * The cover is a picture of its own, not taken from the film. size is in bytes and second is the
 * length, both to be kept in step with the file.
 */
const film: Payload = {
  type: Type.smallVideo,
  url: file('sunset.webm'),
  cover: file('film-cover.jpg'),
  size: 90_859,
  width: 640,
  height: 360,
  second: 4,
};
const place: Payload = {
  type: Type.location,
  lng: 118.18,
  lat: 24.49,
  title: '环岛路音乐广场',
  address: '思明区环岛南路 108 号',
  img: file('map.png'),
};
/**
 * The stored file and the name people see are separate: agreement.pdf is sent once as the contract
 * and once as a rota, with the same size of 83,938 bytes. The size belongs to the sample, so it
 * has to be given correctly at each use. A recording can be sent this way too, and is then a file
 * and not a voice message.
 */
const document = (sample: string, name: string, size: number): Payload => ({
  type: Type.file,
  url: file(sample),
  name,
  size,
});
const agreement = document('agreement.pdf', '公会合作协议-终稿.pdf', 83_938);
/**
 * The set and the name make up the file: sticker('tea', 'moon', '晚安') points to
 * file/sample/tea-moon.json and has the placeholder [晚安]. One chat spreads the result and
 * overrides the type after it, to send the same drawing as a lottieEmojiSticker.
 */
const sticker = (set: string, name: string, text: string): Payload => ({
  type: Type.lottieSticker,
  url: file(`${set}-${name}.json`),
  category: set,
  placeholder: `[${text}]`,
  format: 'lottie',
});

/**
 * Answers count backwards from their own line. In the first chat, answers: 1 meets the line about
 * the microphone, and answers: 2 at its end skips 知夏's own text and meets the poster. In g_700503,
 * bundles: 4 takes in the lines from 江晚's skewers to the screenshot. minutesAgo runs from 2 to
 * 9,000, which is six and a quarter days, so the chat list shows times of today and of earlier
 * days. The uids inside payloads, such as u_1004 for 阿鹿, are written out and don't follow a change
 * in people.ts, unlike those made with uidOf further down.
 */
export const histories: History[] = [
  {
    chat: 'g_880214',
    minutesAgo: 2,
    said: [
      ['顾北', '大家好，这里是运营群，排班和公告都在这里说'],
      ['南栖', '收到'],
      ['沈星野', '总算有个正经群了👍'],
      ['阿鹿', sticker('voice', 'cheer', '好耶')],
      ['江晚', '这周的新人考核是谁来听？'],
      ['知夏', '我来，周三晚上九点半，听完直接发结果'],
      ['江晚', '那我把录音先收上来'],
      ['白榆', longVoice],
      ['白榆', '第二段有点喷麦，帮我听听是不是话筒离太近了'],
      ['顾北', { answers: 1, content: '往后退一拳，声音就干净了' }],
      ['临川', '我昨天也是这样，加个防喷罩就好了，不到二十块'],
      ['小满', { type: Type.card, uid: 'u_1010', name: '糯米', vercode: 'seed-u_1010', avatar: '' }],
      ['小满', '这是上次说的剪辑，需要做片头的可以加她'],
      ['南栖', agreement],
      ['南栖', '协议终稿在这里，有问题今天之内告诉我'],
      ['沈星野', '第三条的时段写的是提前一天，我这边没问题'],
      ['顾北', place],
      ['顾北', '月底线下见面的地方，能来的报个名'],
      ['阿鹿', '来！'],
      ['江晚', '来，带家属可以吗'],
      ['顾北', '当然可以'],
      ['小满', film],
      ['小满', '昨晚在海边拍的，做周五开场怎么样'],
      ['知夏', '好看！就用这个'],
      ['半夏', '大家好，我是新来的半夏，请多关照'],
      ['沈星野', sticker('voice', 'hello', '你好')],
      [
        '顾北',
        {
          type: Type.text,
          content: '@所有人 周五夜场的主持表更新了，大家核对一下自己的时段',
          mention: { all: 1 },
        },
      ],
      ['顾北', document('agreement.pdf', '周五夜场-主持排班-v3.pdf', 83_938)],
      ['顾北', poster],
      [
        '知夏',
        {
          type: Type.text,
          content: '收到，我和@阿鹿 换一下九点档，十点前把表补齐',
          mention: { uids: ['u_1004'] },
        },
      ],
      ['知夏', { answers: 2, content: '海报很好看，就用这张吧' }],
    ],
  },
  {
    chat: 'g_880367',
    minutesAgo: 4,
    unread: 12,
    said: [
      ['阿鹿', '今晚八点档照常，主题是“夏天的第一阵风”'],
      ['江晚', '歌单我排好了，一共十二首'],
      ['知夏', '开场词我来写'],
      ['顾北', '上周的收听有点掉，这周多留时间给连线'],
      ['小满', '我可以做第二个连线嘉宾'],
      ['白榆', gif],
      ['阿鹿', '音量都跳到头了，白榆你小点声'],
      ['糯米', '片尾用哪首？'],
      ['江晚', '用《晚风》，和台名呼应'],
      ['阿鹿', shortVoice],
      ['白榆', '哈哈哈哈哈哈'],
      ['小满', '七点四十试麦，别迟到'],
      ['顾北', '试麦链接 https://example.com/mic-check'],
      ['江晚', '我到了'],
      ['白榆', '我也到了'],
      ['阿鹿', '下一档还差两个位置，有人来吗？'],
    ],
  },
  {
    chat: 'g_902118',
    minutesAgo: 28,
    unread: 3,
    said: [
      ['沈星野', '深夜场从十一点到一点，只聊天不放歌'],
      ['南栖', '我喜欢这个时间'],
      ['临川', '困了的先睡，不用硬撑'],
      ['陆沉', sticker('tea', 'moon', '晚安')],
      ['知夏', '昨天那个失眠的听众今天又来了，说睡着了'],
      ['沈星野', '这就是我们存在的意义'],
      ['南栖', '今晚我开场，话题是“搬过最远的一次家”'],
      ['临川', '我能说一个小时'],
      [
        '顾北',
        {
          type: Type.text,
          content: '@知夏 今晚能顶一下十二点那班吗？我这边临时有事',
          mention: { uids: ['u_1001'] },
        },
      ],
      ['顾北', '只要半小时，回来我就接上'],
    ],
  },
  {
    chat: 'g_700502',
    minutesAgo: 1_060,
    said: [
      ['临川', '欢迎来到茶话会，先说说怎么称呼'],
      ['糯米', '糯米，做剪辑的'],
      ['陆沉', '陆沉，潜水员，字面意思'],
      ['半夏', '半夏，第一次进群有点紧张'],
      ['知夏', '别紧张，这里没有人点名'],
      ['南栖', tea],
      ['南栖', '先喝杯茶'],
      ['临川', sticker('tea', 'clink', '干杯')],
      ['临川', '欢迎新朋友～'],
    ],
  },
  {
    chat: 'g_700503',
    minutesAgo: 4_600,
    said: [
      ['知夏', '这周末团建，去海边怎么样'],
      ['小满', '同意！'],
      ['阿鹿', '能烧烤吗'],
      ['江晚', '能的话我带串'],
      ['白榆', '我负责开车，最多坐五个人'],
      ['知夏', sunset],
      ['江晚', { type: Type.screenshot, from_uid: 'u_1006', from_name: '江晚' }],
      ['小满', { bundles: 4 }],
      ['小满', '前面的都在这里，没看到的点开看'],
      ['糯米', '海边那家民宿我先订下了'],
    ],
  },
  {
    chat: ['知夏', '南栖'],
    minutesAgo: 5,
    said: [
      ['南栖', '考核的录音我听完了'],
      ['知夏', '怎么样'],
      ['南栖', '第三位不错，声音很稳，就是语速快'],
      ['知夏', '那让她下周跟一次麦'],
      ['南栖', '好，我去说'],
      ['知夏', sticker('voice', 'heart', '爱心')],
      ['南栖', shortVoice],
      ['知夏', '听到了，哈哈'],
      ['南栖', '晚上见'],
    ],
  },
  {
    chat: ['知夏', '小满'],
    minutesAgo: 40,
    said: [
      ['小满', '周五的开场你想用哪种语气？'],
      ['知夏', '轻一点，像刚睡醒'],
      ['小满', '那背景音乐我压低六个分贝'],
      ['知夏', '可以，明天对一下词'],
      ['小满', '明天下午有空吗？'],
    ],
  },
  {
    chat: ['知夏', '江晚'],
    minutesAgo: 195,
    said: [
      ['知夏', '歌单第七首的版权确认了吗'],
      ['江晚', '确认了，可以放'],
      ['江晚', longVoice],
    ],
  },
  {
    chat: ['知夏', '沈星野'],
    minutesAgo: 1_500,
    said: [
      ['沈星野', '协议你那边签了吗'],
      ['知夏', '还没收到文件'],
      ['沈星野', agreement],
    ],
  },
  {
    chat: ['知夏', '顾北'],
    minutesAgo: 1_800,
    said: [
      ['顾北', '周五要用的都在这里'],
      ['顾北', document('handbook.docx', '主持手册-2026秋.docx', 1_051)],
      ['顾北', document('schedule.xlsx', '周五夜场-主持排班-v3.xlsx', 1_680)],
      ['顾北', document('opening.ppt', '八点档开场.ppt', 4_304)],
      ['顾北', agreement],
      ['知夏', document('poster-source.zip', '海报源文件.zip', 30_768)],
      ['知夏', document('voice-long.amr', '开场白-第三遍-带呼吸和停顿的完整录音.amr', 19_206)],
      ['顾北', '新来的半夏你多带带'],
      ['知夏', '好，她声音条件很好'],
      ['顾北', '下个月给她排一次正式的'],
      ['知夏', '没问题'],
    ],
  },
  {
    chat: ['知夏', '临川'],
    minutesAgo: 9_000,
    said: [
      ['临川', { type: Type.signal }],
      ['临川', '上一条是手机上加密发的，你那边应该看不到'],
      ['知夏', '确实看不到'],
      [
        '临川',
        {
          type: Type.joinOrganization,
          code: 'tea-house',
          inviter: 'u_1009',
          inviter_name: '临川',
          org_id: 'org_1',
          org_name: '茶话会筹备组',
        },
      ],
      ['临川', { ...sticker('tea', 'steam', '喝茶'), type: Type.lottieEmojiSticker }],
    ],
  },
  {
    chat: ['顾北', '南栖'],
    minutesAgo: 60,
    said: [
      ['顾北', '合同都齐了吗'],
      ['南栖', '还差两份，周四前给你'],
    ],
  },
  {
    chat: ['阿鹿', '白榆'],
    minutesAgo: 90,
    said: [
      ['阿鹿', '你那个话筒型号发我一下'],
      ['白榆', '晚上回去拍给你'],
      ['白榆', sunset],
      ['阿鹿', '……这是海'],
    ],
  },
];

/** What 知夏 has kept, the newest first, and how many days ago she last sent it on. */
export const favorites: [
  from: SeedName,
  type: number,
  payload: Record<string, unknown>,
  usedDaysAgo?: number,
][] = [
  [
    '顾北',
    Type.text,
    { content: '开场三句：先报厅名，再报今晚的主持，最后一句留给新人。完整流程在 example.com/opening' },
  ],
  ['江晚', Type.image, poster, 2],
  ['顾北', Type.file, document('schedule.xlsx', '周五夜场-主持排班-v3.xlsx', 1_680), 0.5],
  ['南栖', Type.voice, longVoice],
  [
    '阿鹿',
    Type.mergeForward,
    {
      channel_type: ChannelTypePerson,
      users: [
        { uid: uidOf('小满'), name: '小满' },
        { uid: uidOf('阿鹿'), name: '阿鹿' },
      ],
      msgs: [
        {
          message_id: 'seed-line-1',
          from_uid: uidOf('小满'),
          timestamp: 1_790_000_000,
          payload: { type: Type.text, content: '第二段我来接，你先收个尾' },
        },
        { message_id: 'seed-line-2', from_uid: uidOf('阿鹿'), timestamp: 1_790_000_060, payload: shortVoice },
      ],
    },
  ],
  ['沈星野', Type.smallVideo, film],
  ['白榆', Type.text, { content: 'https://example.com/breath/day-1' }],
];

/** What people say in the group that has been talking for months. */
export const practice = {
  openers: [
    '今天练绕口令',
    '录了一段',
    '刚听完上一条',
    '气息还是不够长',
    '换了新话筒',
    '早上嗓子有点哑',
    '第二遍好多了',
    '今天练的是气息',
    '这段我读慢了',
    '背景有点杂音',
  ],
  remarks: [
    '帮我听听',
    '录音放群里了',
    '尾音可以再收一点',
    '停顿很舒服',
    '“四”和“十”还是分不清',
    '我再来一次',
    '先喝口水',
    '比昨天稳',
    '重音放在第二个字试试',
    '开头很抓人',
    '可以更放松',
    '明天继续',
  ],
  extras: [
    shortVoice,
    longVoice,
    gif,
    sticker('voice', 'cheer', '好耶'),
    sticker('tea', 'star', '点赞'),
    tea,
  ],
};
