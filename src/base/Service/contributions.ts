import { createElement, Fragment, type ReactNode } from 'react';
import type { Channel } from '../../im/Channel';
import type { ConversationContext, MenuMessage } from './ConversationContext';
import { EndpointManager } from './Endpoint';

export interface ChatToolbarEntry {
  id: string;
  node: ReactNode;
}

/** An entry at the head of the contacts list. */
export interface ContactsHeaderItem {
  title: string;
  icon?: ReactNode;
  backgroudColor?: string;
  /** Shown when above 0. */
  badge?: number;
  onClick: () => void;
}

export interface ConversationListContext {
  filter: string;
}

export interface MeInfoRowParam {
  uid: string;
  name: string;
  /** Closes the card. */
  close: () => void;
}

/** An entry of a message's context menu, and of the user card's action menu. */
export interface MessageContextMenus {
  title: string;
  onClick: () => void;
}

export interface MessageSender {
  uid: string;
  channel: Channel;
  /** The message is the user's own. */
  send: boolean;
}

/**
 * Where features hang something into the page: what each point gives them, and what it takes. A feature with
 * points of its own adds them beside the view that shows them:
 * `declare module '…/contributions' { interface Points { 'hall.tabs': [given: Hall, taken: ReactNode] } }`
 */
export interface Points {
  contactsHeader: [given: undefined, taken: ContactsHeaderItem];
  messageContextMenus: [
    given: { message: MenuMessage; context: ConversationContext },
    taken: MessageContextMenus,
  ];
  chatToolbars: [given: ConversationContext, taken: ReactNode];
  channelHeaderRightItems: [given: { channel: Channel }, taken: ReactNode];
  channelHeaderBelowItems: [given: { channel: Channel }, taken: ReactNode];
  conversationListMetadata: [given: { channel: Channel }, taken: ReactNode];
  conversationListAvatarBadges: [
    given: { channel: Channel; listContext?: ConversationListContext },
    taken: ReactNode,
  ];
  messageSenderAccessories: [given: MessageSender, taken: ReactNode];
  conversationFloatingLayers: [given: ConversationContext, taken: ReactNode];
  meInfoRows: [given: MeInfoRowParam, taken: ReactNode];
  chatPageLayers: [given: undefined, taken: ReactNode];
}

/** Makes what stands at a point, each time it is drawn; nothing leaves it out this time. */
export type Contribution<Point extends keyof Points> = (
  given: Points[Point][0],
) => Points[Point][1] | null | undefined;

/** Another contribution under the same id takes its place. They stand in ascending `sort`, 0 when absent. */
export function contribute<Point extends keyof Points>(
  point: Point,
  id: string,
  make: Contribution<Point>,
  sort?: number,
): void {
  EndpointManager.shared.setMethod(id, make, { category: point, sort });
}

export function contributions<Point extends keyof Points>(
  point: Point,
  given: Points[Point][0],
): Points[Point][1][] {
  return EndpointManager.shared.invokes(point, given);
}

type ViewPoint = {
  [Point in keyof Points]: ReactNode extends Points[Point][1] ? Point : never;
}[keyof Points];

/** For points that take views, with the ids under which they were contributed. */
export function contributedEntries<Point extends ViewPoint>(
  point: Point,
  given: Points[Point][0],
): ChatToolbarEntry[] {
  return (EndpointManager.shared.getWithCategory(point) ?? [])
    .map((endpoint) => ({ id: endpoint.sid, node: endpoint.handler(given) as ReactNode }))
    .filter((entry) => entry.node);
}

/** For points that take views. Keyed by id, so that a view survives when one before it comes or goes. */
export function contributedViews<Point extends ViewPoint>(
  point: Point,
  given: Points[Point][0],
): ReactNode[] {
  return contributedEntries(point, given).map(({ id, node }) => createElement(Fragment, { key: id }, node));
}
