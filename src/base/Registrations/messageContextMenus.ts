/*
 * Registers the basic entries of a message's context menu: reply, copy, forward, select several
 * and revoke. Each builder is asked with the message and its conversation context, and leaves its
 * entry out by returning undefined. The numbers set the order and leave gaps of 1000 for entries
 * of other features.
 */
import type { MessageText } from '../../im/contents/MessageText';
import { ContentType } from '../../im/wire';
import { toast } from '../Components/Look/toast';
import { canRevoke } from '../Service/canRevoke';
import { ZRApp } from '../Service/ZRApp';
import { copyText } from '../Utils/copyText';
import { failureMessage } from '../Utils/Failure';

/** What can be done with any message; features add their own entries in between. */
export function registerMessageContextMenus(): void {
  const register = ZRApp.endpoints.registerMessageContextMenus.bind(ZRApp.endpoints);

  register('contextmenus.reply', (message, context) => ({
    title: '回复',
    onClick: () => context.reply(message, 1),
  }));
  register(
    'contextmenus.copy',
    (message) => {
      // Copying is offered for text alone, and not when the content is marked flame.
      if (message.contentType !== ContentType.text || message.content.flame) return undefined;
      // Reads shownContent and not content, so an edited message is copied as it now reads.
      const copy = () =>
        copyText((message.shownContent as MessageText).text).catch(() => toast.error('复制失败'));
      return { title: '复制', onClick: copy };
    },
    1000,
  );
  register(
    'contextmenus.forward',
    (message, context) => {
      // The list is read each time a menu is built, so types added to it later count too.
      if (ZRApp.shared.notSupportForward.includes(message.contentType)) return undefined;
      return { title: '转发', onClick: () => context.fowardMessageUI(message) };
    },
    2000,
  );
  register(
    'contextmenus.muli',
    (_message, context) => ({ title: '多选', onClick: () => context.setEditOn(true) }),
    3000,
  );
  register(
    'contextmenus.revoke',
    (message, context) => {
      // Asked when the menu is built. The service may still refuse on the click, which ends in the
      // toast below.
      if (!canRevoke(message)) return undefined;
      const revoke = () =>
        context
          .revokeMessage(message)
          .catch((failure) => toast.error(failureMessage(failure, '撤回失败，请重试')));
      return { title: '撤回', onClick: revoke };
    },
    4000,
  );
}
