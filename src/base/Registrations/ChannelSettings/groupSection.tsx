/*
 * Builds the settings section with a group's name, avatar, QR code, notice and remark. Its rows
 * take their values from the page data when the section is built, and each click pushes a further
 * page onto the route context. Name and notice are saved through the channel data source and are
 * open to managers and the owner, while the remark goes through ChannelSettingManager and is open
 * to whoever sees the section.
 */
import { ZRAvatar } from '../../Components/Avatar/ZRAvatar';
import { ChannelAvatar } from '../../Components/ChannelSetting/ChannelAvatar';
import { ChannelQRCode } from '../../Components/ChannelSetting/ChannelQRCode';
import { inputEditPush } from '../../Components/Form/inputEditPush';
import { ListItem } from '../../Components/List/ListItem';
import { ListItemIcon } from '../../Components/List/ListItemIcon';
import { ListItemMuliteLine } from '../../Components/List/ListItemMuliteLine';
import { Icon } from '../../Components/Look/Icon';
import { toast } from '../../Components/Look/toast';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import { ChannelField } from '../../Service/DataSource/DataSource';
import { type RouteContext, RouteContextConfig } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';

/** What a group is called and shows of itself. Its members read it, owner and managers change it. */
export function groupSection(context: RouteContext, page: ChannelSettingRouteData): Section {
  const { channel, channelInfo, isManagerOrCreatorOfMe: isManager } = page;
  // Without channelInfo both are empty strings. The defaults replace undefined only, so a null
  // from orgData would reach the rows as it is.
  const { notice = '', remark = '' } = channelInfo?.orgData ?? {};
  const name = channelInfo?.title ?? '';
  // Called in two steps: the field is fixed when the editor is opened, and the text arrives when
  // the editor saves. The promise is handed back to the editor.
  const saveField = (field: ChannelField) => (text: string) =>
    ZRApp.dataSource.channelDataSource.updateField(channel, field, text);

  const editName = () => {
    // The row is shown to ordinary members too, so the role is checked on the click, and they get
    // a warning instead of the editor.
    if (!isManager) toast.warning('只有管理者才能修改群名字');
    else
      inputEditPush(context, name, saveField(ChannelField.channelName), { subject: '群名称', maxCount: 20 });
  };
  const editNotice = () => {
    if (!isManager) toast.warning('只有管理者才能修改群公告');
    else {
      // Unlike the name, a notice may hold line breaks and up to 400 characters.
      const options = { subject: '群公告', maxCount: 400, allowWrap: true };
      inputEditPush(context, notice, saveField(ChannelField.notice), options);
    }
  };
  const editRemark = () => {
    const save = async (text: string) => {
      // The refresh waits for the save. If that fails, the refresh is skipped and the rejection
      // goes on to the editor.
      await ChannelSettingManager.shared.remark(text, channel);
      page.refresh();
    };
    // Empty text is allowed, so that a remark can be taken away again.
    const options = { hint: '群聊的备注仅自己可见', maxCount: 15, allowEmpty: true };
    inputEditPush(context, remark, save, options);
  };
  const showAvatar = () =>
    context.push(
      <ChannelAvatar channel={channel} showUpload={isManager} context={context} />,
      new RouteContextConfig({ title: '群头像' }),
    );
  const showQRCode = () =>
    context.push(<ChannelQRCode channel={channel} />, new RouteContextConfig({ title: '群二维码名片' }));

  const avatar = <ZRAvatar channel={channel} style={{ width: 24, height: 24 }} />;
  return new Section({
    rows: [
      new Row({ cell: ListItem, properties: { title: '群聊名称', subTitle: name, onClick: editName } }),
      new Row({ cell: ListItemIcon, properties: { title: '群头像', icon: avatar, onClick: showAvatar } }),
      new Row({
        cell: ListItemIcon,
        properties: { title: '群二维码', icon: <Icon name="qr" size={18} />, onClick: showQRCode },
      }),
      new Row({
        cell: ListItemMuliteLine,
        properties: { title: '群公告', subTitle: notice, onClick: editNotice },
      }),
      new Row({ cell: ListItem, properties: { title: '备注', subTitle: remark, onClick: editRemark } }),
    ],
  });
}
