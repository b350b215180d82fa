import { ListItem } from '../../../base/Components/List/ListItem';
import { ListItemIcon } from '../../../base/Components/List/ListItemIcon';
import { ListItemMuliteLine } from '../../../base/Components/List/ListItemMuliteLine';
import { HallFavoriteSettingSwitch } from '../../../base/Hall/HallFavoriteSettingSwitch';
import type { Row, Section } from '../../../base/Service/Section';

// Other modules build these rows; the hall tells them apart by title and kind.

const groupTable = [
  { id: 'profile', heading: '群资料', titles: ['群聊名称', '群头像', '群二维码', '群公告'] },
  { id: 'management', heading: '群管理与提醒', titles: ['群管理'] },
  {
    id: 'personal',
    heading: '我的群设置',
    titles: ['备注', '我在本群的昵称', '置顶聊天', '保存到通讯录', '保存到排档收藏'],
  },
  { id: 'notifications', heading: '通知与显示', titles: ['消息免打扰', '消息通知设置', '设置当前聊天背景'] },
  { id: 'privacy', heading: '聊天与隐私', titles: ['查看聊天内容', '聊天密码', '消息回执'] },
  { id: 'others', heading: '其他设置', titles: [] as string[] },
];

const profileTitles = ['群聊名称', '群头像', '群二维码', '群公告', '备注', '我在本群的昵称'];
const linkCells: unknown[] = [ListItem, ListItemIcon, ListItemMuliteLine];

export function hallSettingsRowTitle({ cell, properties }: Row): string {
  return cell === HallFavoriteSettingSwitch ? '保存到排档收藏' : String(properties.title ?? '');
}

/** Whether the row leads somewhere, unlike switches and buttons. */
export function isLinkRow({ cell }: Row): boolean {
  return linkCells.includes(cell);
}

export function isProfileRow(row: Row): boolean {
  return profileTitles.includes(hallSettingsRowTitle(row));
}

/** Rows that stand together, with what is said below them. */
export interface BasicRowBlock {
  rows: Row[];
  /** Drawn on the card itself, not in a well. */
  flat: boolean;
  subtitle?: string;
}

export interface BasicRowGroup {
  id: string;
  heading: string;
  blocks: BasicRowBlock[];
}

interface Item {
  row: Row;
  subtitle?: string;
}

/** All rows of the page by what they are about, in a fixed order; groups without rows included. */
export function arrangeBasicRows(basicSections: Section[], managementSections: Section[]): BasicRowGroup[] {
  const items = new Map<string, Item[]>(groupTable.map(({ id }) => [id, []]));
  for (const section of basicSections) {
    for (const item of itemsOf(section)) {
      const title = hallSettingsRowTitle(item.row);
      const group = groupTable.find(({ titles }) => titles.includes(title));
      items.get(group?.id ?? 'others')?.push(item);
    }
  }
  for (const section of managementSections) items.get('management')?.push(...itemsOf(section));
  return groupTable.map(({ id, heading, titles }) => {
    const place = ({ row }: Item) => {
      const index = titles.indexOf(hallSettingsRowTitle(row));
      return index < 0 ? titles.length : index;
    };
    const sorted = (items.get(id) ?? []).toSorted((a, b) => place(a) - place(b));
    return { id, heading, blocks: blocksOf(sorted) };
  });
}

/** A section's text stands below its last row. */
function itemsOf({ rows = [], subtitle }: Section): Item[] {
  return rows.map((row, index) => ({ row, subtitle: index === rows.length - 1 ? subtitle : undefined }));
}

function blocksOf(items: Item[]): BasicRowBlock[] {
  const blocks: BasicRowBlock[] = [];
  for (const { row, subtitle } of items) {
    const flat = isProfileRow(row);
    let block = blocks.at(-1);
    if (!block || block.flat !== flat || block.subtitle) {
      block = { rows: [], flat };
      blocks.push(block);
    }
    block.rows.push(row);
    block.subtitle = subtitle;
  }
  return blocks;
}
