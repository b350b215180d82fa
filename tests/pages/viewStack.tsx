import { createRoot } from 'react-dom/client';
import { KitProvider } from '../../src/base/Components/Look/KitProvider';
import { Loading } from '../../src/base/Components/Look/States';
import { ZRViewQueue } from '../../src/base/Components/ViewQueue/ZRViewQueue';

/** A view stack by itself, with buttons that push and pop pages whose spinner never rests. */
let stack: ZRViewQueue;
const take = (queue: ZRViewQueue) => {
  stack = queue;
};

createRoot(document.getElementById('root')!).render(
  <KitProvider>
    <button type="button" onClick={() => stack.push(<Loading text="加载中" />)}>
      push
    </button>
    <button type="button" onClick={() => stack.pop()}>
      pop
    </button>
    <ZRViewQueue onContext={take}>base</ZRViewQueue>
  </KitProvider>,
);
