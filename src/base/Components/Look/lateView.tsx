import {
  type ComponentProps,
  createElement,
  type ElementType,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import { Listeners } from '../../../im/Listeners';
import { useBusy } from '../../Utils/useBusy';
import { isPageReplaced, tellOfLoss } from './pageUpdates';
import { Failed, Loading } from './States';

type State = 'waiting' | 'failed' | 'there';

interface LateView<View extends ElementType> {
  (props: ComponentProps<View>): ReactNode;
  /** Fetches the script ahead of the first drawing. May fail; the next drawing then tries again. */
  load(): Promise<unknown>;
}

// biome-ignore lint/suspicious/noExplicitAny: it gets what the view is to get
type StandIn = (...given: any[]) => ReactNode;

/** Where a late view comes from. */
interface Source {
  /** There once its script is. */
  view?: ElementType;
  waiting: ReactNode | StandIn;
  failed?: StandIn;
  load(): Promise<unknown>;
  arrived: Listeners<[]>;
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
 * opened, and so has `onCancel` or `onClose`, closes with a toast; others stay silent. A part of a page that does the
 * same while it waits gives `failed`, or it would be missing without a word.
 */
export function lateView<View extends ElementType>(
  fetch: () => Promise<View>,
  waiting: ReactNode | ((properties: ComponentProps<View>) => ReactNode) = <Loading />,
  failed?: (failure: ReactNode, properties: ComponentProps<View>) => ReactNode,
): LateView<View> {
  let fetching: Promise<void> | undefined;
  const source: Source = {
    waiting,
    failed,
    arrived: new Listeners(),
    load: () => {
      fetching ??= fetch().then(
        (view) => {
          source.view = view;
          source.arrived.tell();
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
  const { waiting } = source;
  const isLayer = (waiting === null || typeof waiting === 'function') && !source.failed;
  const { open, onCancel, onClose = onCancel }: LayerProps = isLayer ? properties : {};
  const [state, setState] = useState<State>('waiting');
  const [needsNewPage, setNeedsNewPage] = useState<Promise<boolean>>();
  const failed = useEffectEvent((failure: unknown) => {
    setState('failed');
    // A page says so in its place.
    if (!isLayer) setNeedsNewPage(tellOfLoss(failure, () => {}));
    // Nobody waits for one that is drawn closed.
    if (!onClose || open === false) return;
    onClose();
    void tellOfLoss(failure);
  });
  useEffect(() => {
    if (source.view) return;
    // Somebody else may ask for it with more luck.
    if (state !== 'waiting') return source.arrived.add(() => setState('there'));
    let gone = false;
    // The press that asked for it ends first.
    const timer = setTimeout(() =>
      source.load().then(
        () => !gone && setState('there'),
        (failure) => !gone && failed(failure),
      ),
    );
    return () => {
      gone = true;
      clearTimeout(timer);
    };
  }, [source, state]);
  // It may stay drawn while it is closed.
  useEffect(() => {
    if (open) setState((state) => (state === 'failed' ? 'waiting' : state));
  }, [open]);

  if (source.view) return createElement(source.view, properties);
  if (state !== 'failed') return typeof waiting === 'function' ? waiting(properties) : waiting;
  if (isLayer) return null;
  const failure = <NotLoaded needsNewPage={needsNewPage} onRetry={() => setState('waiting')} />;
  return source.failed ? source.failed(failure, properties) : failure;
}

interface NotLoadedProps {
  needsNewPage?: Promise<boolean>;
  onRetry: () => void;
}

function NotLoaded({ needsNewPage, onRetry }: NotLoadedProps) {
  const [busy, run] = useBusy();
  // Whoever has gone on to another view by the time of the answer isn't interrupted there.
  const retry = () =>
    run(
      async () => (await needsNewPage) || (await isPageReplaced()),
      (needsNewPage) => (needsNewPage ? window.location.reload() : onRetry()),
      () => {},
    );
  return <Failed message="页面加载失败" disabled={busy} onRetry={retry} />;
}
