const code = new URLSearchParams(location.search).get('code') ?? '';
const form = document.getElementById('decide');
const message = document.getElementById('message');

const say = (text, failed = false) => {
  message.textContent = text;
  message.classList.toggle('failed', failed);
};
const report = ({ msg }) => say(msg || '网络异常，请重试', true);

async function ask(path, options) {
  const response = await fetch(`../v1/group/approval${path}`, options);
  const reply = await response.json();
  return response.ok ? reply : Promise.reject(reply);
}

function decide(agree) {
  say('');
  const body = JSON.stringify({ code, agree });
  ask('', { method: 'POST', headers: { 'content-type': 'application/json' }, body })
    .then(() => {
      form.hidden = true;
      say(agree ? '已通过，新成员已加入群聊。' : '已拒绝。');
    })
    .catch(report);
}

form.addEventListener('submit', (event) => {
  event.preventDefault();
  decide(1);
});
document.getElementById('refuse').addEventListener('click', () => decide(0));

ask(`?code=${encodeURIComponent(code)}`)
  .then(({ group, by, names }) => {
    document.getElementById('by').textContent = by;
    document.getElementById('names').textContent = names.join('、');
    document.getElementById('group').textContent = group;
    form.hidden = false;
  })
  .catch(report);
