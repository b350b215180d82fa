/*
 * Gives a screen the settings store of a group and, while live, keeps it fresh until the screen
 * goes. Polls, new connections and group commands don't read by themselves: they note what is
 * wanted and start one shared timer. When it fires, flush compares the noted versions with the
 * held ones and reads only the parts that are behind, or everything if that was asked for. It puts
 * this off while a save or a read of the same parts is running.
 */
import { useEffect } from 'react';
import { onConnected } from '../../../base/Service/onConnected';
import { ZRApp } from '../../../base/Service/ZRApp';
import { commandParam, onGroupCommand } from '../commands';
import type { Version } from '../records/common';
import { compareDigitVersions, maxDigitVersion, parseDigitVersion } from '../versions';
import { getHallSettingsStore, type HallSettingsState, type HallSettingsStore } from './HallSettingsStore';
import { hallAccountKey, ReloadTimer } from './HallStore';
import { stopAll, whileVisible } from './live';
import { useStoreState } from './useHallRuntime';

const POLL_MS = 60_000;
/** One change may send several commands: the read waits for the last. */
const COMMAND_DELAY_MS = 200;
const BUSY_DELAY_MS = 100;

/** The group's settings; `live` keeps them fresh while the screen is shown. */
export function useHallSettingsStore(
  groupNo: string,
  live = true,
): { store: HallSettingsStore; state: HallSettingsState } {
  const store = getHallSettingsStore(groupNo, hallAccountKey());
  const state = useStoreState(store);
  useEffect(() => {
    // A live screen that finds settings from an earlier visit can't rely on them, so it reads them
    // all again.
    const first = live && store.getState().loaded ? store.reloadAll() : store.load();
    first.catch(() => {});
    if (live) return followSettings(store);
  }, [store, live]);
  return { store, state };
}

/** Reads again whatever the service says has changed, but never while something is being saved. */
function followSettings(store: HallSettingsStore): () => void {
  const { groupNo } = store.getState();
  // These three hold what is wanted but not yet read. A wish for everything outranks the two
  // versions, which are empty while no command waits.
  let everything = false;
  let settingsVersion: Version = '';
  let publicVersion: Version = '';
  const timer = new ReloadTimer(flush);

  function flush(): void {
    const state = store.getState();
    if (!everything && !settingsVersion && !publicVersion) return;
    // A running read may have begun before the change, so its answer can't be counted on. Reads of
    // other parts don't matter here: a public one doesn't hold up a settings version.
    const reading = everything
      ? state.settingsLoading || state.publicLoading || state.optionsLoading
      : (settingsVersion && state.settingsLoading) || (publicVersion && state.publicLoading);
    if (state.savingKeys.length || state.loading || reading) {
      // The wishes stay as they are and are looked at again after this delay.
      timer.start(BUSY_DELAY_MS);
      return;
    }
    const { settings, publicSetting } = state;
    const reads: Promise<unknown>[] = [];
    if (everything) {
      reads.push(store.reloadAll());
    } else {
      // Compared only now, since a read in the meantime may have brought the version: with 7
      // wanted, a held 6 is read again and a held 7 is not.
      if (settingsVersion && isNews(settingsVersion, settings?.config_version)) {
        reads.push(store.reloadSettings());
      }
      if (publicVersion && isNews(publicVersion, publicSetting?.version)) reads.push(store.reloadPublic());
    }
    // Cleared without waiting for the reads, so a command that comes during them is noted anew. A
    // read that fails is left to the next poll or command.
    everything = false;
    settingsVersion = '';
    publicVersion = '';
    for (const read of reads) read.catch(() => {});
  }

  const reloadAll = () => {
    everything = true;
    timer.start(0);
  };
  const onCommand = (cmd: string, param: unknown) => {
    const fields = commandParam(param);
    if (fields?.group_no !== groupNo) return;
    // Stands before the checks below, because this command needs neither a schema version nor the
    // capability.
    if (cmd === 'memberUpdate') return reloadAll();
    if (fields.schema_version !== 1 || !store.getState().options?.capabilities.cmd_enabled) return;
    if (cmd === 'hallGroupSettingsUpdated') {
      const version = parseDigitVersion(fields.config_version);
      if (!version) return;
      // Commands may come out of order: after 5, 7 and 6 the wish is still 7.
      settingsVersion = maxDigitVersion(settingsVersion, version);
    } else if (cmd === 'hallGroupPublicSettingsUpdated') {
      const version = parseDigitVersion(fields.version);
      if (!version) return;
      publicVersion = maxDigitVersion(publicVersion, version);
    } else {
      return;
    }
    // With everything wanted the timer is already running, and starting it anew would only put the
    // full read off.
    if (!everything) timer.start(COMMAND_DELAY_MS);
  };
  // While something is being saved, the browser asks before it leaves the page.
  const beforeUnload = (event: BeforeUnloadEvent) => {
    // A page whose login was lost has to go, whatever is still on its way.
    if (store.getState().savingKeys.length && ZRApp.loginInfo.activeUID) event.preventDefault();
  };
  window.addEventListener('beforeunload', beforeUnload);
  // Remembered from one state to the next, so that only the end of saving starts the timer, not
  // each change of the store.
  let saving = store.getState().savingKeys.length > 0;
  const stops = [
    whileVisible(POLL_MS, reloadAll),
    onConnected(reloadAll),
    onGroupCommand(groupNo, onCommand),
    store.subscribe(({ savingKeys }) => {
      // What waited for a write is done as soon as it ends.
      if (saving && !savingKeys.length) timer.start(0);
      saving = savingKeys.length > 0;
    }),
    () => window.removeEventListener('beforeunload', beforeUnload),
    () => timer.cancel(),
  ];
  return () => stopAll(stops);
}

/**
 * A part that isn't loaded has no held version, so any version is news to it.
 */
function isNews(version: Version, held: Version | undefined): boolean {
  return held === undefined || compareDigitVersions(version, held) > 0;
}
