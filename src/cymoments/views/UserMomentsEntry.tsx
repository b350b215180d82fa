/*
 * Shows a line with a few pictures from somebody's moments, which opens those moments when
 * clicked. The moments are fetched anew for each uid, and picturesOf turns them into the paths to
 * draw. The line works before the answer comes and after a failure, only without pictures.
 */
import { useEffect, useState } from 'react';
import { ListLine } from '../../base/Components/List/ListLine';
import { Icon } from '../../base/Components/Look/Icon';
import { stopWhenGone } from '../../base/Utils/stopWhenGone';
import { momentMediaURL, sharedMomentsRepository } from '../api/MomentsRepository';
import type { MomentRecord } from '../model/records';
import './userMomentsEntry.css';

export interface UserMomentsEntryProps {
  uid: string;
  name?: string;
  /** How many pictures are shown. */
  limit?: number;
  onOpen: (uid: string, name: string) => void;
}

/** Somebody's latest pictures on their card, and the way to their moments. */
export function UserMomentsEntry({ uid, name = '', limit = 6, onOpen }: UserMomentsEntryProps) {
  const [moments, setMoments] = useState<MomentRecord[]>([]);
  useEffect(() => {
    // Belongs to this run of the effect: an answer for an earlier uid that comes late must not
    // replace the pictures of the present one.
    let isGone = false;
    // Clears the former person's pictures while the new ones are on their way.
    setMoments([]);
    // Without them the entry still leads to the moments.
    sharedMomentsRepository.attachment(uid).then(
      (found) => {
        if (!isGone) setMoments(found);
      },
      () => {},
    );
    return () => {
      isGone = true;
    };
  }, [uid]);
  return (
    <ListLine className="zr-usermoments" onClick={() => onOpen(uid, name)}>
      <span className="zr-list-item-title">朋友圈</span>
      <span className="zr-usermoments-pictures">
        {picturesOf(moments, limit).map((path) => (
          <img
            key={path}
            ref={stopWhenGone}
            className="zr-picture"
            src={momentMediaURL(path)}
            alt=""
            draggable={false}
          />
        ))}
      </span>
      <Icon name="right" size={16} className="zr-list-item-arrow" />
    </ListLine>
  );
}

/** Each picture once, the newest first. */
export function picturesOf(moments: MomentRecord[], limit: number): string[] {
  const paths = moments.flatMap(({ imagePaths, videoCoverPath }) => [...imagePaths, videoCoverPath]);
  // The limit comes last, so blanks and repeats don't use it up: a, b, blank, b, c with limit 3
  // gives a, b, c. Unique paths also serve as keys above.
  return [...new Set(paths.filter(Boolean))].slice(0, limit);
}
