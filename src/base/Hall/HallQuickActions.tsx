/*
 * Draws one button for each entry of `actions`. A click sends the entry's action with all the
 * favourites as a window event, through `dispatchHallBatchAction`; the work itself is left to
 * whoever listens.
 */
import { Button } from 'antd';
import { Icon, type IconName } from '../Components/Look/Icon';
import { dispatchHallBatchAction, type HallBatchAction } from './HallEvents';
import type { HallFavoriteGroup } from './HallFavoriteGroups';

interface QuickAction {
  action: HallBatchAction['action'];
  name: string;
  title: string;
  icon: IconName;
}

/**
 * The order counts: the first entry gets the primary button.
 */
const actions: QuickAction[] = [
  { action: 'batch-queue', name: '一键排档', title: '一键排档', icon: 'mic' },
  {
    action: 'batch-away',
    name: '一键离场',
    title: '一键离场：离开排档收藏群聊中本人正在服务的麦序',
    icon: 'leave',
  },
];
const unavailable = '暂无可操作的排档收藏群聊';

interface HallQuickActionsProps {
  favorites: HallFavoriteGroup[];
  /**
   * This alone enables the buttons; an empty `favorites` doesn't disable them.
   */
  available: boolean;
}

/** Acts on all favourite hall groups at once. */
export function HallQuickActions({ favorites, available }: HallQuickActionsProps) {
  // A group without a name goes by its number: '7' with the name '' is sent as '7'.
  const targets = favorites.map(({ groupNo, name, avatar }) => ({ groupNo, name: name || groupNo, avatar }));
  return (
    <div className="zr-chat-hall-quick-actions">
      {actions.map(({ action, name, title, icon }, index) => (
        <Button
          key={action}
          type={index === 0 ? 'primary' : 'default'}
          icon={<Icon name={icon} size={16} />}
          disabled={!available}
          title={available ? title : unavailable}
          aria-label={available ? name : `${name}：${unavailable}`}
          onClick={() => dispatchHallBatchAction({ action, targets })}
        >
          {name}
        </Button>
      ))}
    </div>
  );
}
