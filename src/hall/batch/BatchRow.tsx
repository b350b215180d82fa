/*
 * Draws the inside of one hall's row: the group avatar, the name with a status line, and a check
 * mark. Status text and mark flags come from the caller, while the tone of the status is worked
 * out here from the result and the check. If the avatar image fails to load, the first character
 * of the name takes its place.
 */
import { useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { ZRApp } from '../../base/Service/ZRApp';
import type { BatchResultItem } from '../core/records/reports';
import type { BatchPreflight, BatchTarget } from './batch';
import './batch.css';

export function BatchTargetAvatar({ groupNo, name }: BatchTarget) {
  const [failed, setFailed] = useState(false);
  // Spreading splits by code points, so a name that starts with an emoji isn't cut in the middle
  // of a surrogate pair; a blank name shows "?".
  if (failed) return <span className="zr-hall-batch-initial">{[...name.trim()][0] ?? '?'}</span>;
  return (
    <img
      className="zr-avatar"
      data-avatar="group"
      src={ZRApp.shared.avatarGroup(groupNo)}
      alt=""
      onError={() => setFailed(true)}
    />
  );
}

interface BatchRowFaceProps {
  row: BatchPreflight;
  result?: BatchResultItem;
  status: string;
  mark: { isChecked: boolean; isGrey: boolean; isRound?: boolean };
}

/** What a row shows; whoever draws it decides whether it can be pressed. */
export function BatchRowFace({ row, result, status, mark }: BatchRowFaceProps) {
  const { target, input, error } = row;
  const isFailed = result ? !result.success : !!error;
  // Once there is a result, it outranks the earlier check. Without one, an error gives is-failed,
  // an input gives no tone, and neither of them gives is-refused.
  const tone = result?.success ? 'is-success' : isFailed ? 'is-failed' : input ? '' : 'is-refused';
  const { isChecked, isGrey, isRound } = mark;
  const marks = [isRound && 'is-round', isChecked && 'is-checked', isGrey && 'is-grey'];
  return (
    <>
      <BatchTargetAvatar {...target} />
      <span className="zr-hall-batch-text">
        <strong title={target.name}>{target.name}</strong>
        <small className={tone} title={status}>
          {status}
        </small>
      </span>
      <span className={['zr-hall-batch-mark', ...marks.filter(Boolean)].join(' ')}>
        {isChecked && <Icon name="check" size={12} />}
      </span>
    </>
  );
}
