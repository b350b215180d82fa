/*
 * Fills a store with sample moments, dated back from the service's clock. The list is walked from
 * the oldest entry to the newest: each becomes a row under a number drawn from the store, its
 * pictures and films are written to the service's files on first use, and its likes and comments
 * follow as rows of their own. Names in the list become uids on the way. One member's newest
 * moment is held back by the loop, because two late reactions to it are added at the end and,
 * unlike those in the list, also told as news.
 */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { MomentPrivacyType } from '../../src/cymoments/model/privacy.ts';
import type { Service } from '../Service.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { tellOfMoment } from './news.ts';
import { type Moment, momentRows } from './rows.ts';

interface Sample {
  who: SeedName;
  /**
   * May be a fraction: 0.2 puts a moment twelve minutes back.
   */
  hoursAgo: number;
  text: string;
  pictures?: string[];
  /**
   * Read by position, the film first; without the pair both fields of the row become "".
   */
  film?: [film: string, cover: string];
  privacy?: MomentPrivacyType;
  /**
   * Its sense turns with privacy: for 'internal' only these friends see the moment, for 'prohibit'
   * all friends but these.
   */
  range?: SeedName[];
  reminds?: SeedName[];
  place?: string;
  /**
   * The order counts, as each like is dated 40 seconds after the one before.
   */
  likes?: SeedName[];
  /** Who wrote what, and whom it answers. */
  comments?: [who: SeedName, content: string, answers?: SeedName][];
}

/**
 * scene('city') gives ['scene-city.jpg']; files without that prefix are joined on with concat.
 */
const scene = (...names: string[]) => names.map((name) => `scene-${name}.jpg`);

/** The oldest first. */
const samples: Sample[] = [
  { who: '临川', hoursAgo: 236, text: '茶话会第三期，来了七个人，水开了四次。', pictures: ['tea.jpg'] },
  { who: '糯米', hoursAgo: 211, text: '剪完了，先睡了。', likes: ['小满', '知夏'] },
  {
    who: '知夏',
    hoursAgo: 190,
    text: '',
    pictures: scene(
      'noodles',
      'window',
      'record',
      'stage',
      'score',
      'headphones',
      'city',
      'microphone',
    ).concat('sunset.jpg'),
    likes: ['南栖', '糯米'],
  },
  {
    who: '白榆',
    hoursAgo: 168,
    text: '新话筒到了，旧的舍不得扔。',
    pictures: scene('microphone', 'headphones'),
  },
  {
    who: '阿鹿',
    hoursAgo: 144,
    text: '八点档第一百期。谢谢每一个准时的人。',
    likes: ['江晚', '白榆', '知夏'],
  },
  {
    who: '知夏',
    hoursAgo: 120,
    text: '今晚的麦序排满了，谢谢大家捧场。新人别紧张，开场歌我陪你唱。',
    privacy: 'prohibit',
    range: ['临川'],
  },
  {
    who: '小满',
    hoursAgo: 97,
    text: '海边收的声音，戴耳机听。',
    film: ['sunset.webm', 'film-cover.jpg'],
    place: '环岛路音乐广场',
    likes: ['糯米', '南栖'],
    comments: [
      ['南栖', '第三秒那个浪太好了'],
      ['小满', '等了四十分钟', '南栖'],
    ],
  },
  { who: '江晚', hoursAgo: 74, text: '雨天录音，连伞都在打拍子。', pictures: scene('city') },
  {
    who: '沈星野',
    hoursAgo: 52,
    text: '协议都签好了，只有你们几个知道。',
    privacy: 'internal',
    range: ['知夏', '顾北', '南栖'],
    pictures: scene('score'),
  },
  {
    who: '南栖',
    hoursAgo: 47,
    text: '窗台上的绿萝又长了一片叶子。',
    pictures: scene('window'),
    likes: ['知夏'],
  },
  {
    who: '知夏',
    hoursAgo: 26,
    text: '楼顶录了半分钟的风。',
    film: ['sunset.webm', 'film-cover.jpg'],
    likes: ['小满', '南栖'],
    comments: [
      ['南栖', '雨声也好听'],
      ['知夏', '下次叫你一起', '南栖'],
    ],
  },
  { who: '糯米', hoursAgo: 20, text: '开工第一碗。', pictures: scene('noodles'), likes: ['阿鹿'] },
  { who: '沈星野', hoursAgo: 7, text: '点歌厅的新唱片，挑了一整晚。', pictures: scene('record') },
  {
    who: '知夏',
    hoursAgo: 2,
    text: '下周的歌单排好了，第一首留给新人。\n周三晚上试唱，想来的直接上麦～',
    pictures: scene('score', 'headphones', 'microphone').concat('tea.jpg'),
    place: '潮汐练声房',
    likes: ['南栖', '江晚'],
    comments: [['江晚', '第二首留给我']],
  },
  {
    who: '顾北',
    hoursAgo: 0.2,
    text: '周五夜场的灯终于调好了，暖色比我想的还好看。八点见～',
    pictures: scene('stage', 'microphone').concat('sunset.jpg'),
    place: '潮汐文创园 · 3 号楼',
    reminds: ['知夏'],
    likes: ['南栖', '江晚', '小满', '白榆', '阿鹿', '沈星野'],
    comments: [
      ['南栖', '灯下面的话筒像在发光'],
      ['顾北', '明天给你也打一束', '南栖'],
    ],
  },
];

const HOUR = 3_600_000;

export function addMoments(service: Service): void {
  const { store, clock, files } = service;
  const { moments, covers } = momentRows(store);
  const written = new Set<string>();
  // Gives the path under which a file is kept, and writes it only the first time that path comes
  // up, as several moments share pictures. An empty name gives "" and writes nothing.
  const put = (name = '', folder = 'preview/moment') => {
    const path = name && `${folder}/${name}`;
    if (!path || written.has(path)) return path;
    written.add(path);
    files.write(path, readFileSync(fileURLToPath(new URL(`../seed/files/${name}`, import.meta.url))));
    return path;
  };
  // Takes one argument on purpose of map: pictures.map also hands over an index, which put would
  // take for its folder.
  const media = (name?: string) => (name ? `file/${put(name)}` : '');
  let last: Moment | undefined;
  for (const { who, hoursAgo, text, pictures = [], film = [], privacy = 'public', ...more } of samples) {
    const no = `m_${store.next()}`;
    const at = clock.now() - hoursAgo * HOUR;
    const moment = moments.put(no, {
      no,
      uid: uidOf(who),
      at,
      text,
      images: pictures.map(media),
      video: media(film[0]),
      cover: media(film[1]),
      privacy,
      range: (more.range ?? []).map(uidOf),
      reminded: (more.reminds ?? []).map(uidOf),
      address: more.place ?? '',
      longitude: '',
      latitude: '',
    });
    // The first like bears the moment's own time. Six likes end 200 seconds after it, still in the
    // past for a moment twelve minutes old.
    for (const [index, name] of (more.likes ?? []).entries())
      like(service, moment, name, at + index * 40_000);
    // Counted from one, so the first comment comes 90 seconds after the moment and the second
    // after 180.
    for (const [index, [name, content, answers]] of (more.comments ?? []).entries()) {
      comment(service, moment, name, content, { at: at + (index + 1) * 90_000, answers });
    }
    // Overwritten at each match, so it ends as her newest moment only while the list runs from old
    // to new.
    if (who === '知夏') last = moment;
  }
  // Another folder makes another path, so this picture is written again although moments use it
  // too.
  covers.put(uidOf('顾北'), { path: put('sunset.jpg', 'preview/momentcover') });

  // These two she finds as unread news when she first opens a page.
  const fresh = { at: clock.now() };
  // The list must hold at least one moment of hers, or last is undefined here.
  like(service, last!, '小满', fresh.at);
  tellOfMoment(service, 'like', uidOf('小满'), last!, [last!.uid]);
  const answer = comment(service, last!, '阿鹿', '是我吗！我现在就开始练', fresh);
  tellOfMoment(service, 'comment', uidOf('阿鹿'), last!, [last!.uid], answer);
}

function like({ store }: Service, { no }: Moment, name: SeedName, at: number): void {
  const uid = uidOf(name);
  // The key joins moment and member, which leaves room for one like of each member per moment.
  momentRows(store).likes.put(`${no}|${uid}`, { no, uid, at });
}

function comment(
  { store }: Service,
  { no }: Moment,
  name: SeedName,
  content: string,
  { at, answers }: { at: number; answers?: SeedName },
) {
  const id = `c_${store.next()}`;
  // The answered name is stored as a uid, and "" marks a comment that answers nobody.
  const row = { id, no, uid: uidOf(name), at, content, answers: answers ? uidOf(answers) : '' };
  return momentRows(store).comments.put(id, row);
}
