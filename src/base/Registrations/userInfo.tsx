/*
 * Adds sections to the user card: the remark with the way a member joined a group, the source of a
 * friendship, and a notice for blacklisted people. Each builder is registered through one wrapper
 * that reads the card from the route and leaves out the user's own, so the builders can assume
 * another person. A builder that has nothing to tell returns undefined instead of a section.
 */
import { im } from '../../im';
import { Channel, type Subscriber } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { inputEditPush } from '../Components/Form/inputEditPush';
import { ListItem } from '../Components/List/ListItem';
import { ListItemTip } from '../Components/List/ListItemTip';
import { Icon } from '../Components/Look/Icon';
import { UserRelation } from '../Service/Const';
import type { RouteContext } from '../Service/Route';
import type { UserInfoRouteData } from '../Service/RouteData';
import { Row, Section } from '../Service/Section';
import { ZRApp } from '../Service/ZRApp';
import './userInfo.css';

/** What the cards of other people tell and offer. */
export function registerUserInfo(): void {
  registerForOthers('userinfo.remark', remarkSection);
  registerForOthers('userinfo.source', (_context, { channelInfo }) => {
    if (channelInfo?.orgData.follow !== UserRelation.friend) return undefined;
    const subTitle = channelInfo.orgData.source_desc || undefined;
    return new Section({ rows: [new Row({ cell: ListItem, properties: { title: '来源', subTitle } })] });
  });
  registerForOthers(
    'userinfo.blacklist.tip',
    (_context, { channelInfo }) => {
      if (channelInfo?.orgData.status !== UserRelation.blacklist) return undefined;
      return new Section({ rows: [new Row({ cell: ListItemTip, properties: { tip: <BlacklistTip /> } })] });
    },
    99999,
  );
}

type Build = (context: RouteContext, card: UserInfoRouteData) => Section | undefined;

function registerForOthers(id: string, build: Build, sort?: number): void {
  const buildForOthers = (context: RouteContext) => {
    const card = context.routeData<UserInfoRouteData>();
    return card.isSelf ? undefined : build(context, card);
  };
  ZRApp.shared.userInfoRegister(id, buildForOthers, sort);
}

function remarkSection(context: RouteContext, card: UserInfoRouteData): Section {
  const { uid, channelInfo, fromSubscriberOfUser: member } = card;
  const save = (remark: string) => ZRApp.dataSource.commonDataSource.userRemark(uid, remark);
  const edit = () => inputEditPush(context, channelInfo?.orgData.remark ?? '', save);
  const rows: Row[] = [new Row({ cell: ListItem, properties: { title: '设置备注', onClick: edit } })];
  // Only a card that carries a group member gets this row; the remark row above doesn't depend on
  // it.
  if (member) {
    rows.push(new Row({ cell: ListItem, properties: { title: '进群方式', subTitle: joined(member) } }));
  }
  return new Section({ rows });
}

/** When, and by whose invitation, a member came into the group. */
export function joined({ orgData }: Subscriber): string {
  // Keeps the day only: a text such as "2024-05-06 07:08:09" becomes "2024-05-06".
  const date = String(orgData.created_at ?? '').slice(0, 10);
  if (!orgData.invite_uid) return `${date}加入群聊`;
  const inviter = new Channel(orgData.invite_uid, ChannelTypePerson);
  const info = im.channelManager.getChannelInfo(inviter);
  if (info) return `${date} ${info.title}邀请入群`;
  // The inviter's name isn't known yet: asks for it and gives the bare date for now. The returned
  // text can't change afterwards, so it takes a later call, with the info at hand, to name the
  // inviter.
  im.channelManager.needChannelInfo(inviter);
  return date;
}

function BlacklistTip() {
  return (
    <span className="zr-userinfo-blacklisted">
      <Icon name="alert" size={14} />
      已添加至黑名单，你将不再收到对方的消息
    </span>
  );
}
