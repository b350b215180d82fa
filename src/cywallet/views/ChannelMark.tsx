import type { RechargeChannel } from '../model/records';
import './channelMark.css';

/** The sign of a way to pay. Its name stands beside it. */
export function ChannelMark({ channel }: { channel: RechargeChannel }) {
  return (
    <span className="zr-channel-mark" data-channel={channel} aria-hidden="true">
      {channel === 'wechat' ? '微' : '支'}
    </span>
  );
}
