/*
 * Registers the opening of a customer-service chat, and five sections for the settings of such a
 * chat. Each section goes through `register`, which checks the channel and hands the builder its
 * info together with the `orgData` in it, so the builders needn't ask whether they apply. They
 * turn these records into rows, with a text in place of what is missing. Clicks on the header or
 * the user name lead to the user card, and so does a friend request that fails.
 */
import { ListItem, type ListItemProps } from '../base/Components/List/ListItem';
import { EndpointID } from '../base/Service/Const';
import type { FeatureModule } from '../base/Service/Module';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import type { ChannelInfo } from '../im/Channel';
import type { ChannelData } from '../im/records';
import { ChannelTypeCustomerService } from '../im/wire';
import { CustomerServiceVisitorHeader } from './CustomerServiceVisitorHeader';
import { openCustomerServiceConversation } from './openCustomerServiceConversation';
import { addressText, deviceText, registeredText, systemText } from './visitorTexts';

/** The way to customer service, and what its staff see of the visitors who write to them. */
export class CustomerserviceModule implements FeatureModule {
  id(): string {
    return 'CustomerserviceModule';
  }

  init(): void {
    ZRApp.endpointManager.setMethod(EndpointID.openCustomerService, openCustomerServiceConversation);
    // They appear in this order.
    register('header', headerSection);
    register('base', contactSection);
    register('userprops', userSection);
    register('deviceprops', deviceSection);
    register('customerprops', accountSection);
  }
}

/**
 * The name becomes the last part of the registry key, so it has to differ for each section.
 */
function register(name: string, build: (info: ChannelInfo, visitor: ChannelData) => Section): void {
  ZRApp.shared.channelSettingRegister(`channel.setting.customerservice.${name}`, (context) => {
    const { channel, channelInfo } = context.routeData<ChannelSettingRouteData>();
    // This holds the channel info itself when the section applies, and something falsy otherwise,
    // so the check below also proves to the compiler that `channelInfo` is there.
    const applies = channel.channelType === ChannelTypeCustomerService && channelInfo;
    return applies ? build(channelInfo, channelInfo.orgData) : undefined;
  });
}

const row = (properties: ListItemProps) => new Row({ cell: ListItem, properties });
/**
 * The channel ID serves as the visitor's user ID here. While there is no `baseContext`, the click
 * does nothing.
 */
const showCard = ({ channel }: ChannelInfo) => ZRApp.shared.baseContext?.showUserInfo(channel.channelID);

/**
 * The defaults step in only for absent fields. An empty `logo` is passed on as it is, without an
 * image address being built from it.
 */
function headerSection(info: ChannelInfo, { displayName = '', address = '' }: ChannelData): Section {
  const { logo, online, lastOffline } = info;
  const properties = {
    avatar: logo && ZRApp.dataSource.commonDataSource.getImageURL(logo),
    name: displayName,
    position: address,
    online,
    lastOffline,
    onClick: () => showCard(info),
  };
  return new Section({ rows: [new Row({ cell: CustomerServiceVisitorHeader, properties })] });
}

/**
 * `||` treats an empty text like an absent one, so both show as not filled in. The name is the
 * channel's title and has no such fallback.
 */
function contactSection({ title }: ChannelInfo, { email, phone }: ChannelData): Section {
  return new Section({
    rows: [
      row({ title: '名字', subTitle: title }),
      row({ title: '邮箱', subTitle: email || '未填写' }),
      row({ title: '电话', subTitle: phone || '未填写' }),
    ],
  });
}

/**
 * The info is unused, but `register` passes it first, so the parameter has to stay.
 */
function userSection(_info: ChannelInfo, visitor: ChannelData): Section {
  return new Section({
    title: '用户属性',
    rows: [
      row({ title: 'IP', subTitle: addressText(visitor) }),
      row({ title: '注册时间', subTitle: registeredText(visitor) }),
    ],
  });
}

function deviceSection(_info: ChannelInfo, visitor: ChannelData): Section {
  return new Section({
    title: '设备属性',
    rows: [
      row({ title: '设备', subTitle: deviceText(visitor) }),
      row({ title: '系统', subTitle: systemText(visitor) }),
    ],
  });
}

function accountSection(info: ChannelInfo, { displayName, phone }: ChannelData): Section {
  // The request goes out on the click, with no further question. Only a rejection has an effect
  // here.
  const askForFriendship = () => {
    const request = { uid: info.channel.channelID, remark: '来自客服聊天的好友申请', vercode: '' };
    // The card shows why it can't be, or another way.
    ZRApp.dataSource.commonDataSource.friendApply(request).catch(() => showCard(info));
  };
  return new Section({
    title: '用户信息',
    rows: [
      row({ title: '用户名', subTitle: displayName || '未设置', onClick: () => showCard(info) }),
      row({ title: '手机号', subTitle: phone || '未填写' }),
      row({ title: '添加为好友', subTitle: '点击添加该用户为好友', onClick: askForFriendship }),
    ],
  });
}
