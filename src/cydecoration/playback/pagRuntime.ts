import type { types } from 'libpag';
import { assetURL } from '../../base/Utils/assetURL';

export type PAG = types.PAG;

const LOAD_LIMIT = 10_000;

interface Loader<T> {
  /** For messages. */
  name: string;
  /** Brings the code and gives what starts it. */
  fetch: () => Promise<() => Promise<T>>;
}

/**
 * Loads something big once for the whole page. After a failure the next call tries again. A start that takes
 * too long fails those who wait, but once it is through, later calls have it.
 */
export function loadOnce<T>({ name, fetch }: Loader<T>): () => Promise<T> {
  let current: Promise<T> | undefined;
  return () => {
    if (current) return current;
    let timer: ReturnType<typeof setTimeout>;
    const late = new Promise<never>((_resolve, reject) => {
      timer = setTimeout(() => reject(new Error(`${name} timeout`)), LOAD_LIMIT);
    });
    const forget = () => {
      if (current === attempt) current = undefined;
    };
    const run = async () => {
      const start = await Promise.race([fetch(), late]).catch((failure) => {
        forget();
        throw failure;
      });
      const started = start();
      started.then((result) => {
        if (current === attempt) current = Promise.resolve(result);
      }, forget);
      return Promise.race([started, late]);
    };
    const attempt = run().finally(() => clearTimeout(timer));
    current = attempt;
    return attempt;
  };
}

/** Runs a script of the vendor folder. Its element stays only if it worked. */
function runScript(address: string, failure: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.type = 'module';
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      reject(new Error(failure));
    };
    document.head.append(script);
  });
}

export const loadPagRuntime = loadOnce<PAG>({
  name: 'PAG runtime',
  fetch: async () => {
    const unavailable = 'PAG runtime unavailable';
    await runScript(assetURL('vendor/libpag.min.js'), unavailable);
    const entry = (globalThis as { libpag?: typeof import('libpag') }).libpag;
    if (!entry) throw new Error(unavailable);
    return () => entry.PAGInit({ locateFile: (file) => assetURL(`vendor/${file}`) });
  },
});

export const loadPagVideoDecoderRuntime = loadOnce<types.SoftwareDecoderFactory>({
  name: 'PAG video decoder',
  fetch: async () => {
    const { tinyH264Factory } = await import('./softwareDecoder').catch(() => {
      throw new Error('PAG video decoder unavailable');
    });
    return tinyH264Factory;
  },
});

const prepared = new WeakSet<PAG>();

/** The runtime, able to play files with video whatever the browser can decode. */
export async function ensurePagVideoDecoder(): Promise<PAG> {
  const [pag, decoders] = await Promise.all([loadPagRuntime(), loadPagVideoDecoderRuntime()]);
  if (!prepared.has(pag)) {
    pag.registerSoftwareDecoderFactory(decoders);
    prepared.add(pag);
  }
  return pag;
}
