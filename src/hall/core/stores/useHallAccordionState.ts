/*
 * Keeps which of four settings sections are open, as React state for the screen and as a JSON
 * array of the open names in storage, under a key made of account and group. Reading turns the
 * stored names into a full record of booleans, and toggling changes the state first and then
 * writes the names back.
 */
import { useState } from 'react';
import { ZRApp } from '../../../base/Service/ZRApp';
import { parseJSON } from '../../../base/Utils/jsonValues';
import { StorageService } from '../../../base/Utils/StorageService';

const sections = ['basic', 'queue', 'top-card', 'report'] as const;
export type HallAccordionSection = (typeof sections)[number];
type Expanded = Record<HallAccordionSection, boolean>;

/** Which sections of a group's settings are open; remembered for each account. */
export function useHallAccordionState(groupNo: string): {
  expanded: Expanded;
  toggle: (section: HallAccordionSection) => void;
} {
  const [shown, setShown] = useState(() => ({ groupNo, expanded: storedState(groupNo) }));
  // A changed groupNo replaces the former group's state within this same render, so its sections
  // are not shown for the new group.
  const current = shown.groupNo === groupNo ? shown : { groupNo, expanded: storedState(groupNo) };
  if (current !== shown) setShown(current);
  const { expanded } = current;
  const toggle = (section: HallAccordionSection) => {
    const open = !expanded[section];
    setShown({ groupNo, expanded: { ...expanded, [section]: open } });
    // Two screens show these sections: each stores its own change only.
    const stored = { ...storedState(groupNo), [section]: open };
    const names = sections.filter((name) => stored[name]);
    StorageService.shared.keep(storageKey(groupNo), JSON.stringify(names));
  };
  return { expanded, toggle };
}

function storageKey(groupNo: string): string {
  return `group_settings_accordion:${ZRApp.loginInfo.activeUID}:${groupNo}`;
}

function storedState(groupNo: string): Expanded {
  const open = storedNames(groupNo);
  return Object.fromEntries(sections.map((name) => [name, open.includes(name)])) as Expanded;
}

/**
 * An empty stored array counts: all sections stay closed. Only what doesn't parse to an array
 * gives the default of basic open.
 */
function storedNames(groupNo: string): unknown[] {
  const names = parseJSON(StorageService.shared.getItem(storageKey(groupNo)));
  return Array.isArray(names) ? names : ['basic'];
}
