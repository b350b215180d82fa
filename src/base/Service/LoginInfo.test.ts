// @vitest-environment happy-dom
import { beforeEach, describe, expect, test } from 'vitest';
import { LoginInfo } from './LoginInfo';

/** A page that has just been loaded in a tab of this window. */
function openTab(): LoginInfo {
  // A new object knows only what `load` finds in storage, which makes it stand for a reload or
  // another tab.
  const login = new LoginInfo();
  login.load();
  return login;
}

function logIn(uid: string, rememberLogin = true): LoginInfo {
  const login = openTab();
  Object.assign(login, {
    uid,
    token: `token of ${uid}`,
    name: uid,
    sex: 1,
    chatPwd: 'digest',
    rememberLogin,
  });
  login.save();
  return login;
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  // The sid in the address is part of the storage keys, so one left over would move the next test
  // to other keys.
  window.history.replaceState({}, '', '/');
});

test('a login survives a reload; after a logout only what is harmless is left', () => {
  const login = logIn('u1');
  expect(openTab()).toMatchObject({ uid: 'u1', token: 'token of u1', sex: 1, chatPwd: 'digest' });
  expect(login.activeUID).toBe('u1');
  login.logout();
  expect(login.isLogined()).toBe(false);
  expect(login.activeUID).toBe('');
  // `uid`, `name` and `sex` are not among the keys that `logout` removes, so they can fill the
  // next login.
  expect(openTab()).toMatchObject({ uid: 'u1', name: 'u1', sex: 1, token: '', chatPwd: '' });
});

test('the sid of the address keeps two windows apart', () => {
  logIn('u1');
  // The keys now end in "2", and nothing is stored under them yet.
  window.history.replaceState({}, '', '/contacts?x=1&sid=2');
  expect(openTab().isLogined()).toBe(false);
  logIn('u2');
  expect(localStorage.getItem('token2')).toBe('token of u2');
  // Without an equals sign the sid counts as empty, which leads back to the keys of u1.
  window.history.replaceState({}, '', '/?sid');
  expect(openTab().uid).toBe('u1');
});

test('a login that is not to be remembered ends with its window', () => {
  logIn('u1').logout();
  logIn('u2', false);
  expect(openTab().uid).toBe('u2');
  // Emptying the session storage stands for closing the window. The "0" left in the shared storage
  // makes the next page look only in its own.
  sessionStorage.clear();
  expect(openTab().isLogined()).toBe(false);
});

describe('with a second tab', () => {
  test('a change there stores its fields and nothing else', () => {
    const first = logIn('u1');
    const second = openTab();
    first.update({ name: '新名字' });
    // Writes just `chat_pwd`. This tab still holds the name u1, so storing all its fields would
    // undo the new name, and the undefined number is skipped.
    second.update({ chatPwd: 'new digest', shortNo: undefined });
    first.followChatPwd();
    expect(first.chatPwd).toBe('new digest');
    expect(openTab()).toMatchObject({ name: '新名字', chatPwd: 'new digest', shortNo: '' });
  });

  test('a change there does not undo a logout', () => {
    logIn('u1');
    const second = openTab();
    openTab().logout();
    // The stored token is gone, so this tab no longer follows storage and keeps the digest it has.
    second.followChatPwd();
    expect(second.chatPwd).toBe('digest');
    second.update({ name: '新名字' });
    expect(second.name).toBe('新名字');
    expect(openTab()).toMatchObject({ token: '', name: 'u1' });
  });

  test('a login for this window only leaves the remembered one of somebody else alone, and so does its logout', () => {
    logIn('u1');
    // The shared place holds a token under another uid, so saving u2 leaves both that login and
    // its remember flag "1" as they are.
    const second = logIn('u2', false);
    sessionStorage.clear();
    expect(openTab().token).toBe('token of u1');
    // `second` still has the uid u2, so the shared keys of u1 are passed over.
    second.logout();
    expect(openTab().token).toBe('token of u1');
  });

  test('a login for this window only that was refused leaves a newer one of the same person alone', () => {
    const old = logIn('u1', false);
    localStorage.setItem('token', 'newer');
    // Removes from the session storage only. `logout` would take the newer token too, since no
    // shared uid marks it as somebody else's.
    old.expire();
    expect([sessionStorage.getItem('token'), localStorage.getItem('token')]).toEqual([null, 'newer']);
  });

  test('a page whose login was refused ends it only while it is the stored one', () => {
    const old = logIn('u1');
    logIn('u2');
    // The stored token is now that of u2, so only the token in memory is cleared.
    old.expire();
    expect(old.isLogined()).toBe(false);
    expect(openTab().token).toBe('token of u2');
    // This page has loaded the token of u2, so it matches the stored one and ends it.
    openTab().expire();
    expect(openTab().isLogined()).toBe(false);
  });
});
