import { type RefObject, useEffect, useRef, useState } from 'react';
import { ConversationListClass } from '../../../base/Messages/styleNames';
import { getHallConversationMetadataLoader } from '../../core/conversationMetadata';
import type { HallConversationMetadataItem } from '../../core/records/runtime';
import { watchHallConversationVisibility } from './visibility';

type Metadata = HallConversationMetadataItem | null | undefined;

/**
 * A group's facts for its row of the list, kept fresh while that is in view. `marker` stands in the row;
 * `follow` hands a way to reload to whatever tells of changes.
 */
export function useHallMetadata(
  groupNo: string,
  marker: RefObject<Element | null>,
  follow: (reload: () => void) => () => void,
): Metadata {
  const loader = getHallConversationMetadataLoader();
  const [item, setItem] = useState<Metadata>(() => loader.peek(groupNo));
  const latest = useRef(0);

  useEffect(() => {
    setItem(loader.peek(groupNo));
    // What is shown stays until the answer is there: rows without facts are lower, and the list would jump.
    const load = (force: boolean) => {
      latest.current += 1;
      const turn = latest.current;
      loader.load(groupNo, force).then(
        (found) => {
          if (turn === latest.current) setItem(found);
        },
        // The next time it comes into view it is asked for again.
        () => {},
      );
    };
    load(false);
    const row = marker.current?.closest(`.${ConversationListClass.item}`);
    const stops = [follow(() => load(true)), watchHallConversationVisibility(load, row)];
    return () => {
      latest.current += 1;
      for (const stop of stops) stop();
    };
  }, [groupNo, loader, marker, follow]);
  return item;
}
