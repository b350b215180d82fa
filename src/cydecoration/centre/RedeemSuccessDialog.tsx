/*
 * Tells the user that a redemption worked and offers to put the item on now or later. It only
 * displays what it is given: the picture comes from the image hook, and both buttons hand the
 * decision to the owner.
 */
import { Button } from 'antd';
import type { DecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationItem, DecorationRedemption } from '../api/records';
import { DecorationModal } from './DecorationModal';
import { useItemImage } from './useItemImage';

interface SuccessProps {
  /** Unknown when it couldn't be read after a reload. */
  item?: DecorationItem;
  /**
   * Without an entitlement or an expiry date in it, the text speaks of a permanent right.
   */
  result: DecorationRedemption;
  repository: DecorationApiClient;
  /** It is being put on. */
  busy: boolean;
  onClose: () => void;
  onUse: () => void;
}

export function DecorationRedeemSuccessDialog(props: SuccessProps) {
  const { item, result, repository, busy, onClose, onUse } = props;
  // With no item there is no release to load, so a text fills the stage instead of a picture.
  const { url } = useItemImage(item, 'primary', repository);
  return (
    <DecorationModal title="兑换成功" kind="success" closeLabel="关闭成功提示" busy={busy} onClose={onClose}>
      <div className="zr-decoration-stage">
        {url ? <img className="zr-picture" src={url} alt={item?.name ?? '兑换装扮'} /> : '权益已发放'}
      </div>
      <h3>{item?.name ?? '装扮权益'}</h3>
      <p>{result.entitlement?.expires_at ? '权益已发放，可立即使用' : '永久权益已发放'}</p>
      <div className="zr-decoration-buttons">
        <Button size="large" disabled={busy} onClick={onClose}>
          稍后使用
        </Button>
        <Button type="primary" size="large" disabled={busy} onClick={onUse}>
          {busy ? '佩戴中…' : '立即使用'}
        </Button>
      </div>
    </DecorationModal>
  );
}
