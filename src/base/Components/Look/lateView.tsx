import {
  type ComponentProps,
  createElement,
  type ElementType,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import { useBusy } from '../../Utils/useBusy';
import { askForBuild } from './pageUpdates';
import { Failed, Loading } from './States';
import { toast } from './toast';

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
  /** How often its script was lost. */
  losses: number;
  /** Lost again though the service answers: only Chromium asks a second time for a script before the page is new. */
  needsNewPage: boolean;
}

/** How a layer is told to open, and tells that it closes. */
interface LayerProps {
  open?: boolean;
  onCancel?: () => void;
  onClose?: () => void;
}

/**
 * A view whose script comes with its first use: `lateView(() => import('./XPage').then(({ XPage }) => XPage))`.
 * Until then it shows `waiting`. A failed fetch is repeated when the view is drawn anew or the user asks for it, never
 * by itself. Layers give `null`, or a function that keeps their room, and show no failure in their place: one that was
 * opened, and so has `onCancel` or `onClose`, closes with a toast; others stay silent.
 */
export function lateView<View extends ElementType>(
  fetch: () => Promise<View>,
  waiting: ReactNode | ((properties: ComponentProps<View>) => ReactNode) = <Loading />,
): LateView<View> {
  let fetching: Promise<void> | undefined;
  const source: Source = {
    waiting,
    losses: 0,
    needsNewPage: false,
    load: () => {
      fetching ??= fetch().then(
        (view) => {
          source.view = view;
        },
        (failure) => {
          fetching = undefined;
          source.losses += 1;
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
  const { waiting } = source;
  const isLayer = waiting === null || typeof waiting === 'function';
  const { open, onCancel, onClose = onCancel }: LayerProps = isLayer ? properties : {};
  const isClosed = open === false;
  const [state, setState] = useState<State>('waiting');
  const failed = useEffectEvent(() => {
    setState('failed');
    if (isLayer && !onClose) return;
    onClose?.();
    tellOfLoss(source, isLayer);
  });
  useEffect(() => {
    if (source.view) return;
    // Opened again, it tries again.
    if (isClosed) setState('waiting');
    if (isClosed || state !== 'waiting') return;
    let gone = false;
    const unlessGone = (act: () => void) => () => {
      if (!gone) act();
    };
    // The press that asked for it ends first.
    const timer = setTimeout(() =>
      source.load().then(
        unlessGone(() => setState('there')),
        unlessGone(failed),
      ),
    );
    return () => {
      gone = true;
      clearTimeout(timer);
    };
  }, [source, state, isClosed]);

  if (source.view) return createElement(source.view, properties);
  if (typeof waiting === 'function') return state === 'waiting' && waiting(properties);
  if (state !== 'failed') return waiting;
  return waiting && <NotLoaded source={source} onRetry={() => setState('waiting')} />;
}

/** A page says in its place that it failed; a layer has none. */
async function tellOfLoss(source: Source, isLayer: boolean): Promise<void> {
  const isAgain = source.losses > 1;
  const build = await askForBuild();
  source.needsNewPage = isAgain && build === 'same';
  // Of a newer one `tellOfUpdates` tells.
  if (!isLayer || build === 'newer') return;
  if (source.needsNewPage) toast.warning('页面加载失败，请刷新页面后继续使用', 6);
  else toast.error('页面加载失败');
}

function NotLoaded({ source, onRetry }: { source: Source; onRetry: () => void }) {
  const [busy, run] = useBusy();
  // Whoever has gone on to another view by the time of the answer isn't interrupted there.
  const retry = () =>
    run(
      async () => source.needsNewPage || (await askForBuild()) === 'newer',
      (needsNewPage) => (needsNewPage ? window.location.reload() : onRetry()),
      () => {},
    );
  return <Failed message="页面加载失败" disabled={busy} onRetry={retry} />;
}
