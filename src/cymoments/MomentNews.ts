import { UserRelation } from '../base/Service/Const';
import { ContactsStatus } from '../base/Service/DataSource/Contacts';
import { loadMomentsPreferences, recordMomentsAction } from '../base/Service/MomentsPreferences';
import { showWindow } from '../base/Service/shellBridge';
import { ZRApp } from '../base/Service/ZRApp';
import { numberOf, recordOf } from '../base/Utils/jsonValues';
import { im } from '../im';
import { Channel } from '../im/Channel';
import type { CMDContent } from '../im/contents/CMDContent';
import type { Message } from '../im/Message';
import { ChannelTypePerson } from '../im/wire';
import { desktopNoticeText } from './model/notices';
import { idList, textValue } from './model/records';
import { MOMENT_COMMAND, type MomentCommand } from './model/wire';
import { momentsUIStore } from './state/uiStore';

const REMEMBERED = 200;
const SHOWN_MS = 5000;
/** Actions that undo others, and are heard of whatever the user has switched off. */
const undoing = ['unlike', 'delete_comment', 'delete'];

/** Takes in what others did with moments: the screens read again, and the user hears of it. */
export class MomentNews {
  /** Of the last commands, the oldest first: a command may come twice. */
  private readonly keys = new Set<string>();

  readonly take = async ({ content, fromUID }: Message): Promise<void> => {
    const { cmd, param } = content as CMDContent;
    if (cmd !== MOMENT_COMMAND) return;
    // News of the time before the page was opened come at once, and may be by somebody whom the user has blocked.
    await ZRApp.dataSource.knowContacts();
    const news = recordOf(param);
    const text = (name: keyof MomentCommand) => textValue(news[name]);
    const action = text('action');
    const actor = text('uid') || textValue(news.from_uid) || fromUID;
    const actionAt = numberOf(news.action_at);
    const key = [action, text('moment_no'), text('comment_id'), actor, actionAt].join(':');
    const undoes = undoing.includes(action);
    if (!action || actor === ZRApp.loginInfo.activeUID || !this.isNew(key)) return;
    if (!undoes && isBlocked(actor)) return;

    momentsUIStore.requestRefresh();
    const before = loadMomentsPreferences();
    // With notices off, what is taken back still takes its notice along.
    if (!before.notificationsEnabled && !undoes) return;
    const moment = recordOf(news.content);
    const [name, comment, replyName] = [text('name'), text('comment'), text('reply_name')];
    const after = recordMomentsAction(action, actor, {
      actorName: name,
      momentNo: text('moment_no'),
      commentID: text('comment_id'),
      comment,
      replyName,
      actionAt,
      momentText: textValue(moment.moment_content),
      previewPath: previewOf(moment, news),
    });
    ZRApp.menus.refresh();
    const isNews =
      after.unreadInteractions > before.unreadInteractions || (after.hasUnreadFeed && !before.hasUnreadFeed);
    if (before.notificationsEnabled && (action === 'publish' || isNews)) {
      showNotice(desktopNoticeText(action, name, comment, replyName));
    }
  };

  private isNew(key: string): boolean {
    if (this.keys.has(key)) return false;
    this.keys.add(key);
    const [oldest] = this.keys;
    if (this.keys.size > REMEMBERED) this.keys.delete(oldest!);
    return true;
  }
}

/** The moment's first picture, or that of its film. */
function previewOf(...places: Record<string, unknown>[]): string {
  const pictures = places.flatMap(({ imgs }) => idList(imgs));
  // So spelt by the service; the right spelling may come one day.
  const covers = places.flatMap((place) => [place.video_conver_path, place.video_cover_path]);
  return [...pictures, ...covers.map(textValue)].find(Boolean) ?? '';
}

/** Either of the two may be the first to know. */
function isBlocked(uid: string): boolean {
  const info = im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson));
  const contact = ZRApp.dataSource.contactsList.find((one) => one.uid === uid);
  return info?.orgData.status === UserRelation.blacklist || contact?.status === ContactsStatus.Blacklist;
}

/** Only for who looks elsewhere, and has allowed it. */
function showNotice(body: string): void {
  if (ZRApp.shared.notificationIsClose) return;
  if (!('Notification' in window) || Notification.permission !== 'granted') return;
  if (document.visibilityState === 'visible') return;
  const notice = new Notification('Corvale朋友圈', { body });
  notice.onclick = () => {
    notice.close();
    showWindow(true);
  };
  setTimeout(() => notice.close(), SHOWN_MS);
}
