/** The people and groups of a fresh service. The first one is whom the start message suggests to log in as. */

export const CUSTOMER_SERVICE_UID = 'u_10001';
export const VISITOR_UID = 'v_3021';

/**
 * The type parameter keeps each name as a literal type, which `SeedName` is built from. The number
 * is added to 1,000 for the uid, so person 1 is `u_1001`; it must be unique, and a changed number
 * makes a different account.
 */
const person = <Name extends string>(number: number, name: Name, sex: 0 | 1, drawing: string) => ({
  uid: `u_${1000 + number}`,
  name,
  phone: `1380000${String(number).padStart(4, '0')}`,
  sex,
  drawing: `people/${drawing}.svg`,
});

/**
 * The order matters as well as the numbers: seeding derives the short number and the last time
 * online from the position in this list.
 */
export const people = [
  person(1, '知夏', 0, '11'),
  person(2, '顾北', 1, '03'),
  person(3, '南栖', 0, '01'),
  person(4, '阿鹿', 1, '05'),
  person(5, '小满', 0, '09'),
  person(6, '江晚', 0, '07'),
  person(7, '沈星野', 0, '04'),
  person(8, '白榆', 1, '08'),
  person(9, '临川', 1, '10'),
  person(10, '糯米', 0, '02'),
  // Nobody's friends yet.
  person(11, '半夏', 0, '14'),
  person(12, '陆沉', 1, '13'),
];

/**
 * The union of the names above, so a misspelt name in a group or a friendship fails the type
 * check.
 */
export type SeedName = (typeof people)[number]['name'];

/**
 * The result of `find` can't be missing, because the parameter accepts just names from the list.
 */
export const uidOf = (name: SeedName): string => people.find((person) => person.name === name)!.uid;

/**
 * Everyone here becomes a friend of everyone else here, in both directions.
 */
export const friends: SeedName[] = [
  '知夏',
  '顾北',
  '南栖',
  '阿鹿',
  '小满',
  '江晚',
  '沈星野',
  '白榆',
  '临川',
  '糯米',
];

/**
 * The owner, the managers and the members are separate lists that together make up the group, so
 * nobody is named twice. An empty notice stands for none.
 */
export interface SeedGroup {
  no: string;
  name: string;
  notice: string;
  drawing: string;
  owner: SeedName;
  managers: SeedName[];
  members: SeedName[];
}

/**
 * Seeding looks up several of these by number and the practice group by its name, so a change here
 * has to be made there too.
 */
export const groups: SeedGroup[] = [
  {
    no: 'g_880214',
    name: '苍屿公会 · 运营群',
    notice: '周五夜场主持表已更新，请在今晚十点前核对自己的时段。',
    drawing: 'groups/01.svg',
    owner: '顾北',
    managers: ['知夏', '南栖'],
    members: ['阿鹿', '小满', '江晚', '沈星野', '白榆', '临川', '半夏'],
  },
  {
    no: 'g_880367',
    name: '晚风电台 · 八点档',
    notice: '每晚八点开麦，迟到请提前说一声。',
    drawing: 'groups/02.svg',
    owner: '阿鹿',
    managers: ['江晚'],
    members: ['知夏', '顾北', '小满', '白榆', '糯米'],
  },
  {
    no: 'g_902118',
    name: '月见厅 · 深夜场',
    notice: '',
    drawing: 'groups/05.svg',
    owner: '沈星野',
    managers: ['顾北'],
    members: ['知夏', '南栖', '临川', '陆沉'],
  },
  {
    no: 'g_700501',
    name: '声音练习室',
    notice: '录音发群里，互相听，好好说。',
    drawing: 'groups/04.svg',
    owner: '白榆',
    managers: ['小满'],
    members: ['知夏', '顾北', '南栖', '阿鹿', '江晚', '沈星野', '临川', '糯米', '半夏', '陆沉'],
  },
  {
    no: 'g_700502',
    name: '新人茶话会',
    notice: '欢迎新朋友，先报个名字吧。',
    drawing: 'groups/07.svg',
    owner: '临川',
    managers: ['知夏'],
    members: ['糯米', '半夏', '陆沉', '南栖'],
  },
  {
    no: 'g_700503',
    name: '周末团建筹备',
    notice: '',
    drawing: 'groups/03.svg',
    owner: '知夏',
    managers: ['糯米'],
    members: ['小满', '江晚', '阿鹿', '白榆'],
  },
];
