/*
 * Draws the basic settings of a group as titled groups of rows. arrangeBasicRows sorts the given
 * sections into groups and blocks, and renderHallBasicRows then decides by title and cell how a
 * row looks: an inline editor, a line that links to a page, or the row's own cell. The editors
 * take their text from the route data of the context, so without a context no editor is drawn.
 */
import type { ReactNode } from 'react';
import type { RouteContext } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import type { Row, Section } from '../../../base/Service/Section';
import { ZRApp } from '../../../base/Service/ZRApp';
import { arrangeBasicRows, hallSettingsRowTitle, isLinkRow, isProfileRow } from './basicRows';
import { HallGroupProfileFieldEditor, type ProfileFieldKind } from './HallGroupProfileFieldEditor';
import { ProfileLinkLine } from './ProfileLinkLine';
import './hallGroupSettingsLayout.css';

export interface HallGroupSettingsLayoutProps {
  context: RouteContext;
  basicSections: Section[];
  managementSections?: Section[];
  /** What newcomers and leavers are told; stands with the management. */
  publicFields?: ReactNode;
}

/** The rows of an ordinary group's settings, in the order of a hall's. */
export function HallGroupSettingsLayout(props: HallGroupSettingsLayoutProps) {
  const { context, basicSections, managementSections = [], publicFields } = props;
  const groups = arrangeBasicRows(basicSections, managementSections);
  return groups.map(({ id, heading, blocks }) => {
    // Only the management group carries the public fields, and they keep it on the page even when
    // it has no rows; other groups without blocks vanish with their headings.
    const ownFields = id === 'management' ? publicFields : undefined;
    if (!blocks.length && !ownFields) return null;
    return (
      <section key={id} className="zr-hall-basic-group" aria-label={heading}>
        {id !== 'profile' && <h4>{heading}</h4>}
        {blocks.map(({ rows, flat, subtitle }) => (
          <div key={hallSettingsRowTitle(rows[0])}>
            <div className={flat ? 'zr-hall-basic-flat' : 'zr-hall-basic-well'}>
              {renderHallBasicRows(rows, context)}
            </div>
            {subtitle && <p className="zr-hall-basic-subtitle">{subtitle}</p>}
          </div>
        ))}
        {ownFields}
      </section>
    );
  });
}

const editorKinds: Record<string, ProfileFieldKind> = {
  群聊名称: 'name',
  群公告: 'notice',
  备注: 'remark',
  我在本群的昵称: 'nickname',
};

export function renderHallBasicRows(rows: Row[], context?: RouteContext): ReactNode {
  return rows.map((row) => {
    const title = hallSettingsRowTitle(row);
    // The title alone isn't enough: a switch or button titled 备注 keeps its own cell, while a link
    // row with that title gets the 'remark' editor.
    const kind = context && isLinkRow(row) ? editorKinds[title] : undefined;
    if (context && kind) {
      const page = context.routeData<ChannelSettingRouteData>();
      return (
        <HallGroupProfileFieldEditor
          key={editorKey(kind, page)}
          context={context}
          kind={kind}
          value={profileValue(kind, page) ?? row.properties.subTitle ?? ''}
        />
      );
    }
    // Avatar and QR code links end here, as they have no editor kind; so do the editable ones when
    // no context is given.
    if (isLinkRow(row) && isProfileRow(row)) {
      return <ProfileLinkLine key={title} title={title} {...row.properties} />;
    }
    const Cell = row.cell;
    return (
      <div key={title} className="zr-hall-basic-row">
        <Cell {...row.properties} />
      </div>
    );
  });
}

/** Another group, or for the nickname another user, gets an editor of its own. */
function editorKey(kind: ProfileFieldKind, { channel }: ChannelSettingRouteData): string {
  const key = `group-${kind}-${channel.channelType}-${channel.channelID}`;
  return kind === 'nickname' ? `${key}-${ZRApp.loginInfo.uid}` : key;
}

/**
 * Undefined makes the caller fall back to the row's subtitle, while an empty name, notice or
 * remark counts as a value and stays empty. For the nickname, an empty remark gives way to the
 * member's name.
 */
function profileValue(kind: ProfileFieldKind, page: ChannelSettingRouteData): string | undefined {
  const { channelInfo, subscriberOfMe: me } = page;
  if (kind === 'name') return channelInfo?.title;
  if (kind === 'nickname') return me?.remark || me?.name;
  return channelInfo?.orgData[kind];
}
