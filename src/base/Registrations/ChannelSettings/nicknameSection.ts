/*
 * Shows the user's own name within a group and opens an editor for it, which saves the text as the
 * remark of the user's own member record.
 */
import { inputEditPush } from '../../Components/Form/inputEditPush';
import { ListItem } from '../../Components/List/ListItem';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';

/** How the user is called in this group. */
export function nicknameSection(context: RouteContext, page: ChannelSettingRouteData): Section {
  const { channel, subscriberOfMe: me } = page;
  // Uses || so that an empty remark falls back too: remark '' with name 'Ann' shows 'Ann'. Without
  // a member record the row is blank.
  const nickname = me?.remark || me?.name || '';
  const edit = () => {
    // The member to change is the one logged in, whose uid is read when saving.
    const save = (remark: string) =>
      ZRApp.dataSource.channelDataSource.subscriberAttrUpdate(channel, ZRApp.loginInfo.uid, { remark });
    inputEditPush(context, nickname, save, {
      subject: '群昵称',
      hint: '在这里可以设置你在这个群里的昵称。这个昵称只会在此群内显示。',
      maxCount: 10,
      allowEmpty: true,
    });
  };
  const properties = { title: '我在本群的昵称', subTitle: nickname, onClick: edit };
  return new Section({ rows: [new Row({ cell: ListItem, properties })] });
}
