import { useEffect, useSyncExternalStore } from 'react';
import { onConnected } from '../../../base/Service/onConnected';
import { wasUnheard } from '../../../base/Utils/Failure';
import { isHallRuntimeOrSettingsCommand, onGroupCommand } from '../commands';
import {
  getHallCycleRuntimeContextStore,
  type HallCycleRuntimeContextState,
  type HallCycleRuntimeContextStore,
} from './HallCycleRuntimeContextStore';
import {
  getHallRuntimeOverviewStore,
  type HallRuntimeOverviewState,
  type HallRuntimeOverviewStore,
} from './HallRuntimeOverviewStore';
import { type HallStore, hallAccountKey } from './HallStore';
import { SharedLive, stopAll, whileVisible } from './live';

const OVERVIEW_POLL_MS = 60_000;
const CONTEXT_POLL_MS = 30_000;
const AGAIN_AFTER_MS = 5000;
/** Several commands follow one change: the reload waits for the last. */
const COMMAND_DELAY_MS = 150;

/** The group's overview, kept fresh while the screen is shown. Without `live` it is read once at most. */
export function useHallRuntimeOverview(
  groupNo: string,
  live = true,
): { store: HallRuntimeOverviewStore; state: HallRuntimeOverviewState } {
  const store = getHallRuntimeOverviewStore(groupNo, hallAccountKey());
  const state = useStoreState(store);
  useEffect(() => {
    if (live) return overviewLive.watch(store);
    void store.load();
  }, [store, live]);
  return { store, state };
}

/** The group's rounds, kept fresh while the screen is shown. Pass the overview's `hall_enabled`. */
export function useHallCycleRuntimeContext(
  groupNo: string,
  enabled: boolean,
): { store: HallCycleRuntimeContextStore; state: HallCycleRuntimeContextState } {
  const store = getHallCycleRuntimeContextStore(groupNo, hallAccountKey());
  const state = useStoreState(store);
  useEffect(() => {
    if (enabled) return contextLive.watch(store);
    store.reset();
  }, [store, enabled]);
  return { store, state };
}

export function useStoreState<State extends object>(store: HallStore<State>): State {
  return useSyncExternalStore(store.subscribe, store.getState);
}

const overviewLive = new SharedLive<HallRuntimeOverviewStore>((store) => {
  const { groupNo, overview } = store.getState();
  const reload = () => store.scheduleReload();
  const stops = [
    whileVisible(OVERVIEW_POLL_MS, reload),
    onConnected(reload),
    onHallChange(groupNo, () => store.scheduleReload(COMMAND_DELAY_MS)),
    // With one that has grown a little old the chat can wait for the next usual reading.
    readAgain(store, () => !store.getState().overview),
  ];
  if (overview) reload();
  else void store.load();
  return () => {
    stopAll(stops);
    store.cancelScheduledReload();
  };
});

const contextLive = new SharedLive<HallCycleRuntimeContextStore>((store) => {
  const { groupNo, context } = store.getState();
  let active = true;
  let queued = false;
  /** Coming back to the window raises several events in one turn: they make one request. */
  const reload = () => {
    if (queued) return;
    queued = true;
    queueMicrotask(() => {
      queued = false;
      if (!active) return;
      store.cancelScheduledReload();
      store.load(true).catch(() => {});
    });
  };
  const onFocus = (event: Event) => {
    // Fields inside the page tell of their focus, too.
    if (event.target === window && document.visibilityState === 'visible') reload();
  };
  window.addEventListener('focus', onFocus);
  const stops = [
    whileVisible(CONTEXT_POLL_MS, reload),
    onConnected(reload),
    onHallChange(groupNo, () => store.scheduleReload(COMMAND_DELAY_MS)),
    readAgain(store),
    () => window.removeEventListener('focus', onFocus),
  ];
  if (context) reload();
  else store.load().catch(() => {});
  return () => {
    active = false;
    stopAll(stops);
    store.reset();
  };
});

function readAgain(
  store: HallRuntimeOverviewStore | HallCycleRuntimeContextStore,
  isUrgent = () => true,
): () => void {
  let seen = store.getState().error;
  return store.subscribe(({ error }) => {
    const isNew = error !== seen;
    seen = error;
    // A page that nobody sees reads anew once it comes back.
    if (isNew && error && wasUnheard(error) && isUrgent() && !document.hidden)
      store.scheduleReload(AGAIN_AFTER_MS);
  });
}

function onHallChange(groupNo: string, listener: () => void): () => void {
  return onGroupCommand(groupNo, (cmd, param) => {
    if (isHallRuntimeOrSettingsCommand(cmd, param, groupNo)) listener();
  });
}
