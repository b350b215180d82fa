import { useEffect, useState } from 'react';
import { useReading } from '../../base/Service/useReading';
import { hallRequestErrorText } from '../core/api/HallApiError';

/** The address under which the page itself shows a file, for as long as it is shown. */
export function useObjectURL(file: Blob | undefined): string {
  const [shown, setShown] = useState<{ file: Blob; url: string }>();
  useEffect(() => {
    if (!file) return;
    const url = URL.createObjectURL(file);
    setShown({ file, url });
    return () => URL.revokeObjectURL(url);
  }, [file]);
  return shown && shown.file === file ? shown.url : '';
}

/** A picture that only a request with a login gets. `load` stays the same as long as `assetId` does. */
export function useAsset(assetId: string, load: (assetId: string) => Promise<Blob>) {
  const reading = useReading();
  const [found, setFound] = useState<{ assetId: string; file: Blob }>();
  const read = () => {
    const take = (file: Blob) => setFound({ assetId, file });
    void reading.run(() => load(assetId), take, hallRequestErrorText);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture, another reading
  useEffect(() => {
    if (assetId) read();
    return () => reading.drop();
  }, [assetId]);
  const url = useObjectURL(found?.assetId === assetId ? found.file : undefined);
  return { url, error: reading.error, loading: reading.loading, retry: read };
}
