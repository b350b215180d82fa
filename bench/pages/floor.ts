/**
 * The floor: the same rows from plain DOM calls, ten elements each, every row in the document.
 * `floor.html?skip` adds `content-visibility: auto`, so that Chromium leaves out rows that are out of sight.
 */
import './floor.css';
import { type Line, lines } from './lines';

const root = document.getElementById('root')!;
const skip = location.search.includes('skip') ? ' skip' : '';
let list: HTMLElement;

function element(name: string, className: string, ...children: (Node | string)[]): HTMLElement {
  const made = document.createElement(name);
  made.className = className;
  made.append(...children);
  return made;
}

function row({ avatar, name, time, text, link, own }: Line): HTMLElement {
  const picture = document.createElement('img');
  picture.src = avatar;
  picture.alt = name;
  const words = element('div', 'text', text);
  if (link) {
    const anchor = document.createElement('a');
    anchor.textContent = link;
    anchor.href = link;
    words.append(' ', anchor);
  }
  return element(
    'section',
    `row${own ? ' own' : ''}${skip}`,
    element('div', 'avatar', element('div', '', picture)),
    element(
      'div',
      'body',
      element('div', 'head', element('div', 'name', name), element('div', 'time', time)),
      element('div', 'bubble', words),
    ),
  );
}

const toEnd = () => {
  list.scrollTop = list.scrollHeight;
};

window.bench = {
  open(count, seed) {
    if (!count) {
      root.replaceChildren();
      return;
    }
    list = element('div', 'list', ...lines(count, seed).map(row));
    root.replaceChildren(list);
    toEnd();
  },
  append(line) {
    list.append(row(line));
    toEnd();
  },
  scroller: () => list,
};
