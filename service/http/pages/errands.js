const query = new URLSearchParams(location.search);
const key = query.get('key') ?? '';
const address = `../v1/errands/${encodeURIComponent(query.get('of') ?? '')}`;
const items = document.getElementById('items');
const message = document.getElementById('message');

const say = (text, failed = false) => {
  message.textContent = text;
  message.classList.toggle('failed', failed);
};
const report = ({ msg }) => say(msg || '网络异常，请重试', true);

async function ask(path, options) {
  const response = await fetch(path, options);
  const reply = await response.json();
  return response.ok ? reply : Promise.reject(reply);
}

function act(id, action) {
  const body = JSON.stringify({ key, id, action });
  ask(address, { method: 'POST', headers: { 'content-type': 'application/json' }, body })
    .then(show)
    .catch(report);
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
