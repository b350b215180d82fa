/**
 * Shows who invites whom into which group, read with the code from the page's address, and posts
 * the decision with that same code. The form appears once the invitation is read and goes after a
 * decision succeeds; a failed one leaves it for another try.
 */
const code = new URLSearchParams(location.search).get('code') ?? '';
const form = document.getElementById('decide');
const address = 'group/approval';

function decide(agree) {
  say('');
  ask(address, { code, agree })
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

ask(`${address}?code=${encodeURIComponent(code)}`)
  .then(({ group, by, names }) => {
    document.getElementById('by').textContent = by;
    document.getElementById('names').textContent = names.join('、');
    document.getElementById('group').textContent = group;
    form.hidden = false;
  })
  .catch(report);
