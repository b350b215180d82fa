/** What is said in the measured conversations: the same on every page and in every run. */
export interface Line {
  /** Conversation and place in it. */
  id: string;
  /** 0 to 5; the first one is the user. */
  sender: number;
  name: string;
  avatar: string;
  own: boolean;
  time: string;
  text: string;
  /** Stands after the text. */
  link?: string;
}

const phrases =
  `今天下午的会议改到三点了 我刚刚看到你的消息 周末要不要一起去爬山 这个问题我再确认一下 晚上吃火锅怎么样
资料已经发到你的邮箱 记得带上身份证 路上有点堵车 可能会晚到十分钟 新版本已经测试完了 大家辛苦了 明天见 没关系慢慢来
这家店的味道真不错 孩子们都很喜欢 麻烦帮我看一下合同 价格还可以再商量 天气预报说要下雨 别忘了带伞 我在地铁上信号不好
等我到家再给你打电话 照片拍得很漂亮 下个月准备搬家 项目进度基本正常 客户那边还在等回复 先按原来的计划进行 有消息马上告诉你
昨天的比赛你看了吗 最后一分钟反超太精彩了 生日快乐 祝你身体健康工作顺利 图书馆八点开门 我帮你占个座位 快递放在门口了
老师布置的作业写完没有 这道题的答案好像不对 房间已经订好了 早上七点在楼下集合 机票涨价了 还是坐高铁吧 好的收到 原来如此 谢谢你的提醒`.split(
    /\s+/,
  );
const marks = ['，', '，', '。', '！', '？', '，'];
const emoji = ['😀', '👍', '🎉', '😂', '🌹'];
export const names = ['林晓月', '陈志远', '王思雨', '赵明', '欧阳子轩', '周静'];

/** Small pictures, drawn before anything is timed. */
export const avatars = names.map((_, index) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 84, height: 84 });
  const drawing = canvas.getContext('2d')!;
  drawing.fillStyle = `hsl(${index * 60} 60% 50%)`;
  drawing.fillRect(0, 0, 84, 84);
  drawing.fillStyle = '#fff';
  drawing.fillRect(24 + index * 3, 24, 36 - index * 3, 36);
  return canvas.toDataURL('image/png');
});

/** Numbers from 0 up to 1 that only depend on the seed. */
function randomOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** Every tenth has a link and every fifteenth an emoji, but never those whose painting is timed. */
export function line(index: number, seed: number): Line {
  const random = randomOf(seed * 100003 + index);
  const pick = (list: string[]) => list[Math.floor(random() * list.length)]!;
  const length = 5 + Math.floor(random() * 116);
  const sender = Math.floor(random() * names.length);
  let text = '';
  while (text.length < length) text += pick(phrases) + pick(marks);
  text = text.slice(0, length);
  if (index % 15 === 7) text = text.slice(0, -2) + pick(emoji);
  const two = (value: number) => String(value).padStart(2, '0');
  return {
    id: `${seed}-${index}`,
    sender,
    name: names[sender]!,
    avatar: avatars[sender]!,
    own: sender === 0,
    time: `${two(Math.floor((index % 1440) / 60))}:${two(index % 60)}`,
    text,
    link: index % 10 === 5 ? `https://example.com/p/${seed}/${index}` : undefined,
  };
}

const made = new Map<string, Line[]>();

/** The first lines of a conversation; the same objects on every call. */
export function lines(count: number, seed: number): Line[] {
  const key = `${count}/${seed}`;
  const known = made.get(key) ?? Array.from({ length: count }, (_, index) => line(index, seed));
  made.set(key, known);
  return known;
}
