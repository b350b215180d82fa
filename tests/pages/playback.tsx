import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { NewcomerTopCardAnimation } from '../../src/cydecoration/playback/NewcomerTopCardAnimation';
import { createNewcomerPagSource, newcomerPagEffects } from '../../src/cydecoration/playback/newcomer';
import { isWithinBudget } from '../../src/cydecoration/playback/PagPlayback';
import { ensurePagVideoDecoder } from '../../src/cydecoration/playback/pagRuntime';
import { SpriteAnimation } from '../../src/cydecoration/playback/SpriteAnimation';
import type { DecorationRelease } from '../../src/cydecoration/release/types';

declare global {
  interface Window {
    /** Frames to play, which the test puts here. */
    framesToPlay: DecorationRelease;
    checkAll: () => Promise<Record<string, boolean>>;
  }
}

/** Whether the runtime reads every built-in effect as the page expects it. */
async function checkAll(): Promise<Record<string, boolean>> {
  const pag = await ensurePagVideoDecoder();
  const sound: Record<string, boolean> = {};
  for (const id of Object.keys(newcomerPagEffects)) {
    const source = createNewcomerPagSource(id);
    const asset = await source.loadAsset(new AbortController().signal);
    const file = await pag.PAGFile.load(asset!.bytes.buffer);
    sound[id] = isWithinBudget(file, asset!, source);
    file.destroy();
  }
  return sound;
}
window.checkAll = checkAll;

function Page() {
  const [said, setSaid] = useState<string[]>([]);
  const say = (word: string) => () => setSaid((words) => [...words, word]);
  return (
    <>
      <NewcomerTopCardAnimation
        effectID="light-2"
        preview={{ userInitiated: true }}
        onStarted={say('started')}
        onFinished={say('finished')}
      />
      <output>{said.join(' ')}</output>
      <SpriteAnimation release={window.framesToPlay} poster="/icon.svg" alt="一次" />
      <SpriteAnimation release={window.framesToPlay} alt="循环" loop />
    </>
  );
}

createRoot(document.getElementById('root')!).render(<Page />);
