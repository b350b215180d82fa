const reasons: Record<string, string> = {
  loading: '排档信息正在加载',
  server_upgrade_required: '离场返场服务正在升级',
  feature_disabled: '当前群聊未开启离场返场功能',
  hall_not_running: '当前群聊尚未开始排档',
  already_away: '你已处于离场状态',
};

/** Names the button "离场" while it can't help, with the reason that the hall tools gave. */
export function leaveUnavailableTitle(reason: string): string {
  return `离场（${Object.hasOwn(reasons, reason) ? reasons[reason] : '当前暂不可用'}）`;
}
