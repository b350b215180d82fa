import {
  type ComponentProps,
  createElement,
  type ElementType,
  type ReactNode,
  useEffect,
  useState,
} from 'react';
import { useBusy } from '../../Utils/useBusy';
import { isPageReplaced } from './pageUpdates';
import { Failed, Loading } from './States';

type State = 'waiting' | 'failed' | 'there';

interface LateView<View extends ElementType> {
  (props: ComponentProps<View>): ReactNode;
  /** Fetches the script ahead of the first drawing. May fail; the next drawing then tries again. */
  load(): Promise<unknown>;
}

// biome-ignore lint/suspicious/noExplicitAny: it gets what the view is to get
type StandIn = (properties: any) => ReactNode;

/** Where a late view comes from. */
interface Source {
  /** There once its script is. */
  view?: ElementType;
  waiting: ReactNode | StandIn;
  load(): Promise<unknown>;
}

/**
 * A view whose script comes with its first use: `lateView(() => import('./XPage').then(({ XPage }) => XPage))`.
 * Until then it shows `waiting`; layers over a chat give `null`, or a function that keeps their room, and then show
 * no failure either. A failed fetch is repeated when the view is drawn anew or the user asks for it, never by itself.
 */
export function lateView<View extends ElementType>(
  fetch: () => Promise<View>,
  waiting: ReactNode | ((properties: ComponentProps<View>) => ReactNode) = <Loading />,
): LateView<View> {
  let fetching: Promise<void> | undefined;
  const source: Source = {
    waiting,
    load: () => {
      fetching ??= fetch().then(
        (view) => {
          source.view = view;
        },
        (failure) => {
          fetching = undefined;
          throw failure;
        },
      );
      return fetching;
    },
  };
  const late = (props: ComponentProps<View>) => <Late source={source} properties={props} />;
  return Object.assign(late, { load: source.load });
}

function Late({ source, properties }: { source: Source; properties: object }): ReactNode {
  const [state, setState] = useState<State>('waiting');
  useEffect(() => {
    if (state !== 'waiting' || source.view) return;
    let gone = false;
    const becomes = (next: State) => () => {
      if (!gone) setState(next);
    };
    // The press that asked for it ends first.
    const timer = setTimeout(() => source.load().then(becomes('there'), becomes('failed')));
    return () => {
      gone = true;
      clearTimeout(timer);
    };
  }, [source, state]);

  if (source.view) return createElement(source.view, properties);
  const { waiting } = source;
  if (typeof waiting === 'function') return state === 'waiting' && waiting(properties);
  if (state !== 'failed') return waiting;
  return waiting && <NotLoaded onRetry={() => setState('waiting')} />;
}

function NotLoaded({ onRetry }: { onRetry: () => void }) {
  const [busy, run] = useBusy();
  // Whoever has gone on to another view by the time of the answer isn't interrupted there.
  const retry = () =>
    run(
      isPageReplaced,
      (isReplaced) => (isReplaced ? window.location.reload() : onRetry()),
      () => {},
    );
  return <Failed message="页面加载失败" disabled={busy} onRetry={retry} />;
}
