import { useEffect, useState } from 'react';
import { LatestRead } from '../../base/Service/LatestRead';
import { useRedraw } from '../../base/Utils/useRedraw';

/** What a view without a model reads: it is drawn again as that goes on, and spared once it has gone. */
export function useReading(): LatestRead {
  const redraw = useRedraw();
  const [reading] = useState(() => new LatestRead(redraw));
  useEffect(() => () => reading.drop(), [reading]);
  return reading;
}
