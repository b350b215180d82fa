import { useEffect, useState } from 'react';
import { useRedraw } from '../Utils/useRedraw';
import { LatestRead } from './LatestRead';

/** What a view without a model reads: it is drawn again as that goes on, and spared once it has gone. */
export function useReading(): LatestRead {
  const redraw = useRedraw();
  const [reading] = useState(() => new LatestRead(redraw));
  useEffect(() => () => reading.drop(), [reading]);
  return reading;
}
