/**
 * Shows a list of pending errands, with a button for each action that one offers, and sends the
 * pressed action to the address from which the list was read. The query's `key` and `of` decide
 * which list that is. Nothing is kept here between presses: each answered action reads the whole
 * list again.
 */
const query = new URLSearchParams(location.search);
const key = query.get('key') ?? '';
const address = `errands/${encodeURIComponent(query.get('of') ?? '')}`;
const items = document.getElementById('items');

/**
 * The row isn't taken out here; the reading that follows shows what is left.
 */
function act(id, action) {
  ask(address, { key, id, action }).then(show).catch(report);
}

function row({ id, text, actions }) {
  const box = document.createElement('section');
  const line = document.createElement('p');
  line.textContent = text;
  const buttons = actions.map((action) => {
    const button = document.createElement('button');
    button.type = 'button';
    button.textContent = action;
    button.addEventListener('click', () => act(id, action));
    return button;
  });
  box.append(line, ...buttons);
  return box;
}

function show() {
  return ask(`${address}?key=${encodeURIComponent(key)}`)
    .then((list) => {
      document.getElementById('title').textContent = list.title;
      items.replaceChildren(...list.items.map(row));
      say(list.items.length ? '' : '现在没有待处理的事项。');
    })
    .catch(report);
}

document.getElementById('reload').addEventListener('click', show);
show();
