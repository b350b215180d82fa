const code = new URLSearchParams(location.search).get('code') ?? '';
const who = document.getElementById('who');
const agree = document.getElementById('agree');
const message = document.getElementById('message');
let ticket = '';

const say = (text, failed = false) => {
  message.textContent = text;
  message.classList.toggle('failed', failed);
};
const report = ({ msg }) => say(msg || '网络异常，请重试', true);

async function ask(step, fields) {
  say('');
  const response = await fetch(`../v1/user/qrlogin/${step}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ code, ...fields }),
  });
  const reply = await response.json();
  return response.ok ? reply : Promise.reject(reply);
}

function finish(text) {
  agree.hidden = true;
  say(text);
}

who.addEventListener('submit', (event) => {
  event.preventDefault();
  ask('scan', Object.fromEntries(new FormData(who)))
    .then((reply) => {
      ticket = reply.ticket;
      document.getElementById('name').textContent = reply.name;
      who.hidden = true;
      agree.hidden = false;
    })
    .catch(report);
});

agree.addEventListener('submit', (event) => {
  event.preventDefault();
  ask('confirm', { ticket, agree: 1 })
    .then(() => finish('已确认，请回到电脑继续。'))
    .catch(report);
});

document.getElementById('cancel').addEventListener('click', () => {
  ask('confirm', { ticket, agree: 0 })
    .then(() => finish('已取消登录。'))
    .catch(report);
});
