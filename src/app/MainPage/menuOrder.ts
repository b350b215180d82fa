import type { Menus } from '../../base/Service/Menus';

const order = [
  'chat',
  'contacts',
  'moments',
  'favorites',
  'hall-data-center',
  'finance',
  'welfare',
  'wallet',
  'decoration',
];

/** In the sidebar's order; menus that it doesn't know come last, as they were registered. */
export function sortMenus(menus: Menus[]): Menus[] {
  const place = (menu: Menus) => (order.includes(menu.id) ? order.indexOf(menu.id) : order.length);
  return [...menus].sort((a, b) => place(a) - place(b));
}
