import { MessageContentTypeConst } from '../../Service/Const';

export type SearchTabKey = 'all' | 'contacts' | 'groups' | 'media' | 'files';

export interface SearchTab {
  key: SearchTabKey;
  label: string;
}

export const globalTabs: SearchTab[] = [
  { key: 'all', label: '聊天' },
  { key: 'contacts', label: '联系人' },
  { key: 'groups', label: '群组' },
  { key: 'files', label: '文件' },
];

/** Of a search in one chat. */
export const channelTabs: SearchTab[] = [
  { key: 'all', label: '聊天' },
  { key: 'media', label: '图片/视频' },
  { key: 'files', label: '文件' },
];

const types: Partial<Record<SearchTabKey, number[]>> = {
  media: [MessageContentTypeConst.image, MessageContentTypeConst.smallVideo],
  files: [MessageContentTypeConst.file],
};

/** The types of content that a tab shows; none stands for all. */
export function contentTypesOf(tab: SearchTabKey): number[] {
  return types[tab] ?? [];
}
