/** The mark on a person's avatar: a dot while online, else when they were last seen. */
export function OnlineStatusBadge({ tip }: { tip?: string }) {
  return tip ? (
    <span className="zr-onlinestatus is-tip">{tip}</span>
  ) : (
    <span className="zr-onlinestatus" role="img" aria-label="在线" />
  );
}
