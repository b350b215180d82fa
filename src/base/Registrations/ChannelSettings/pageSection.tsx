/*
 * Makes section builders for settings that need no more than a row and a page of their own, which
 * is given the channel.
 */
import type { ComponentType } from 'react';
import type { Channel } from '../../../im/Channel';
import { ListItem } from '../../Components/List/ListItem';
import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';

/** One row that opens a page of its own for the chat. */
export function pageSection(title: string, Page: ComponentType<{ channel: Channel }>, pageTitle: string) {
  // The outer call fixes the texts and the page once, at registration, and this function then runs
  // with the data of each chat. The row's title and the page's title are separate, since they may
  // differ.
  return (context: RouteContext, { channel }: ChannelSettingRouteData): Section => {
    const open = () => context.push(<Page channel={channel} />, new RouteContextConfig({ title: pageTitle }));
    return new Section({ rows: [new Row({ cell: ListItem, properties: { title, onClick: open } })] });
  };
}
