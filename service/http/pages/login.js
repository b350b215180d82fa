/**
 * Confirms a login in two steps that share the code from the page's address. The first form sends
 * its fields and gets a name and a ticket; only then does the second form appear, which sends that
 * ticket back with a yes or a no. Until the first answer, `ticket` is empty.
 */
const code = new URLSearchParams(location.search).get('code') ?? '';
const who = document.getElementById('who');
const agree = document.getElementById('agree');
let ticket = '';

function step(name, fields) {
  say('');
  return ask(`user/qrlogin/${name}`, { code, ...fields });
}

function finish(text) {
  agree.hidden = true;
  say(text);
}

who.addEventListener('submit', (event) => {
  event.preventDefault();
  step('scan', Object.fromEntries(new FormData(who)))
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
  step('confirm', { ticket, agree: 1 })
    .then(() => finish('已确认，请回到电脑继续。'))
    .catch(report);
});

document.getElementById('cancel').addEventListener('click', () => {
  step('confirm', { ticket, agree: 0 })
    .then(() => finish('已取消登录。'))
    .catch(report);
});
