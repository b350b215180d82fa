import { Dropdown } from 'antd';
import { EndpointID } from '../../Service/Const';
import type { MessageContextMenus } from '../../Service/EndpointCommon';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { IconButton } from '../Look/IconButton';

/** What else can be done with the person whose profile the context carries; nothing when there is nothing. */
export function UserActions({ context }: { context: RouteContext }) {
  const actions = ZRApp.endpointManager.invoke<MessageContextMenus[]>(
    EndpointID.userInfoActionMenus,
    context,
  );
  if (!actions?.length) return null;
  const items = actions.map(({ title, onClick }) => ({ key: title, label: title, onClick }));
  return (
    <Dropdown menu={{ items }} trigger={['click']} placement="bottomRight">
      <IconButton icon="more" label="更多操作" />
    </Dropdown>
  );
}
