/*
 * Adds a row that opens the search over this one chat in a global modal. A clicked hit goes to the
 * same handler as in the chat page, with the hiding of this modal as its close step.
 */
import { GlobalSearch } from '../../Components/GlobalSearch/GlobalSearch';
import { ListItem } from '../../Components/List/ListItem';
import { handleGlobalSearchClick } from '../../Pages/Chat/handleGlobalSearchClick';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';

export function historySection(_context: RouteContext, { channel }: ChannelSettingRouteData): Section {
  const search = () => {
    // Looked up on the click and not when the section is built. Without a base context the click
    // does nothing.
    const host = ZRApp.shared.baseContext;
    // Serves both for cancelling and as close for the hits, so a file hit, which doesn't call
    // close, leaves the modal open.
    const hide = () => host?.hideGlobalModal();
    host?.showGlobalModal({
      label: '查看聊天内容',
      width: '80%',
      height: '80%',
      onCancel: hide,
      body: (
        <GlobalSearch channel={channel} onClick={(item, type) => handleGlobalSearchClick(item, type, hide)} />
      ),
    });
  };
  return new Section({
    rows: [new Row({ cell: ListItem, properties: { title: '查看聊天内容', onClick: search } })],
  });
}
