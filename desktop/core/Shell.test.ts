/*
 * Drives the whole shell through FakeDesktop: a test plays the user, the page or the system, then
 * compares the notes, messages and window state that result. Time is simulated, so delayed steps
 * such as the tray, the blinking and the exit happen when a test advances the clock. Most tests
 * begin with start(), which brings the desktop past its startup and clears the notes made there.
 * The order of the notes matters as much as their content, above all on the ways out, where the
 * page has to be gone before tray and shortcuts are.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { FakeDesktop } from './FakeDesktop.ts';

// Runs before a desktop is built, so that the timers the shell sets are simulated from the first
// one on.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * `before` runs between building and starting, the last moment at which a failing tray can still
 * be arranged.
 */
function start(platform: NodeJS.Platform, before?: (desktop: FakeDesktop) => void): FakeDesktop {
  const desktop = new FakeDesktop(platform);
  before?.(desktop);
  desktop.start();
  // The tray comes on the next turn.
  vi.advanceTimersByTime(0);
  // Drops the notes of the startup, such as the update feed. The list is emptied in place because
  // the field is readonly.
  desktop.happened.length = 0;
  return desktop;
}

describe('closing the window', () => {
  test.each(['win32', 'darwin'] as const)('on %s hides it, and the tray icon brings it back', (platform) => {
    const desktop = start(platform);
    desktop.closeWindow();
    expect(desktop.window).toMatchObject({ visible: false });
    desktop.tray?.click();
    expect(desktop.window).toMatchObject({ visible: true });
    // The same entry works both ways: it hides a visible window and shows a hidden one. The count
    // of 1 at the end proves that the page was kept throughout.
    desktop.choose('显示窗口');
    expect(desktop.window).toMatchObject({ visible: false });
    desktop.choose('显示窗口');
    expect(desktop.window).toMatchObject({ visible: true });
    expect(desktop.windows).toBe(1);
  });

  test('in full screen leaves that first', () => {
    const desktop = start('darwin');
    desktop.choose('全屏');
    desktop.closeWindow();
    // Closing only leaves full screen for now. The window is hidden once the system reports that
    // this is done, and that report hides nothing when no closing is pending.
    expect(desktop.window).toMatchObject({ visible: true, fullScreen: false });
    desktop.events.leftFullScreen();
    expect(desktop.window).toMatchObject({ visible: false });
    // Leaving full screen without closing keeps the window.
    desktop.tray?.click();
    desktop.events.leftFullScreen();
    expect(desktop.window).toMatchObject({ visible: true });
  });

  test('on Linux, which has no tray, ends the program', () => {
    const desktop = start('linux');
    desktop.closeWindow();
    // Here the window really closes. With no window left, allWindowsClosed() asks the app to quit,
    // and this second pass releases the shortcuts and ends. There is no "tray gone", as there was
    // no tray.
    expect(desktop.happened).toEqual(['page gone', 'shortcuts released', 'ended']);
  });

  test('without a tray icon on macOS leaves a program that opens a new window', () => {
    const desktop = start('darwin', (one) => {
      one.trayFails = true;
    });
    desktop.closeWindow();
    // The window closes for good, since nothing could bring a hidden one back, but on macOS that
    // doesn't quit. The shortcuts therefore stay registered.
    expect(desktop.happened).toEqual(['page gone']);
    desktop.shell.activate();
    expect(desktop.windows).toBe(2);
    // Each message is still handled once.
    desktop.send('check-update');
    expect(desktop.happened).toEqual(['page gone', 'check']);
  });
});

// The flag decides whether showing the window also takes the focus; a call makes it visible and
// leaves the focus where it is.
test.each([
  ['a notification that is pressed', true],
  ['a call', false],
])('%s brings the hidden window back, with the focus: %s', (_, withFocus) => {
  const desktop = start('win32');
  desktop.closeWindow();
  desktop.send('show-window', [withFocus]);
  expect(desktop.window).toMatchObject({ visible: true, focused: withFocus });
});

test('activating shows the window that is there', () => {
  const desktop = start('darwin');
  desktop.closeWindow();
  desktop.shell.activate();
  expect(desktop.window).toMatchObject({ visible: true });
  expect(desktop.windows).toBe(1);
});

describe('quitting', () => {
  // The order is part of the promise: tray and shortcuts go after the page, because until then the
  // user may still decide to stay.
  const gone = ['page gone', 'tray gone', 'shortcuts released'];
  // Each entry holds a name, the action, the notes expected at once after `gone`, and those that
  // follow a second later.
  const ways: [string, (desktop: FakeDesktop) => void, string[], string[]][] = [
    ['from the tray', (desktop) => desktop.choose('退出'), [], ['exit 0']],
    ['to restart', (desktop) => desktop.send('restart-app'), ['relaunch'], ['exit 0']],
    [
      'to install an update',
      (desktop) => {
        // Without a finished download, "install-update" is answered with an error and quits
        // nothing.
        desktop.updater.downloaded({ version: '1.0.9', releaseNotes: '' });
        desktop.send('install-update');
      },
      ['install'],
      [],
    ],
    ['by the system', (desktop) => desktop.systemQuits(), ['ended'], []],
  ];

  describe.each(['win32', 'darwin'] as const)('on %s', (platform) => {
    test.each(ways)('%s closes the page first', (_name, quit, atOnce, aSecondLater) => {
      const desktop = start(platform);
      quit(desktop);
      expect(desktop.happened).toEqual([...gone, ...atOnce]);
      // The exit waits 1000 ms to give the last requests time. After 999 ms nothing more may have
      // happened; one more millisecond brings the exit, for the ways that have one.
      vi.advanceTimersByTime(999);
      expect(desktop.happened).toEqual([...gone, ...atOnce]);
      vi.advanceTimersByTime(1);
      expect(desktop.happened).toEqual([...gone, ...atOnce, ...aSecondLater]);
    });

    test.each(ways)('%s: a user who stays keeps everything', (_name, quit) => {
      const desktop = start(platform);
      // Hidden first, so that the visible window further down shows that the shell brought it up
      // to ask the user.
      desktop.closeWindow();
      desktop.pageObjects = true;
      quit(desktop);
      vi.advanceTimersByTime(5000);
      // Also covers a delayed exit left over from the refused attempt: 5000 ms is well past its
      // 1000.
      expect(desktop.happened).toEqual([]);
      expect(desktop.window).toMatchObject({ visible: true });
      // Hiding works again only if the refusal took back the state of being on the way out.
      // Otherwise this would ask the page once more.
      desktop.closeWindow();
      expect(desktop.window).toMatchObject({ visible: false });
      // The next try works.
      desktop.userLeaves = true;
      // The refusal also has to forget the earlier `end`, because leave() returns at once while
      // one is set.
      quit(desktop);
      expect(desktop.happened.slice(0, 3)).toEqual(gone);
    });
  });

  test('a page that hangs is closed all the same', () => {
    const desktop = start('win32');
    // Outside a way out, a hanging page is left alone and may recover. Once quitting has begun,
    // the same event destroys the window without asking.
    desktop.events.hangs();
    expect(desktop.window).toBeDefined();
    desktop.pageHangs = true;
    desktop.choose('退出');
    vi.advanceTimersByTime(1000);
    expect(desktop.happened).toEqual([...gone, 'exit 0']);
  });

  test('from the menu bar of macOS, after the window is gone', () => {
    const desktop = start('darwin', (one) => {
      one.trayFails = true;
    });
    desktop.closeWindow();
    // No window is left to close, so leave() goes straight on to the release and the delayed exit.
    // The entry comes from the menu bar, as there is no tray to offer one.
    desktop.choose('退出');
    vi.advanceTimersByTime(1000);
    expect(desktop.happened).toEqual(['page gone', 'shortcuts released', 'exit 0']);
  });
});

describe('unread messages in the tray', () => {
  const count = (desktop: FakeDesktop, unread: number) => {
    desktop.send('conversation-anager-unread-count', [unread]);
    // Runs what is due at once, without moving the clock and thereby the rhythm of the blinking.
    vi.advanceTimersByTime(0);
  };
  const icon = 'resources/tray/128x128.png';

  test('blink on Windows until all are read', () => {
    const desktop = start('win32');
    const icons = () => {
      const seen: unknown[] = [];
      for (let i = 0; i < 3; i++) {
        vi.advanceTimersByTime(500);
        seen.push(desktop.tray?.icon);
      }
      return seen;
    };
    count(desktop, 3);
    expect(desktop.window?.flashing).toBe(true);
    expect(icons()).toEqual([null, icon, null]);
    count(desktop, 5);
    // The sequence goes on from the blank at 1500 ms to the icon at 2000 ms, so a new count
    // doesn't start the rhythm afresh.
    expect(icons()).toEqual([icon, null, icon]);
    // Moves into the blank half, so that reading everything has to put the icon back and not
    // merely stop the blinking.
    vi.advanceTimersByTime(500);
    count(desktop, 0);
    expect(icons()).toEqual([icon, icon, icon]);
    expect(desktop.window?.flashing).toBe(false);
  });

  test('blink also while counts arrive faster than that', () => {
    const desktop = start('win32');
    const seen = new Set<unknown>();
    for (let unread = 1; unread < 20; unread++) {
      count(desktop, unread);
      // Counts come every 200 ms, less than the 500 ms of a blink. If each one restarted the
      // timer, the icon would never change and the set would hold one value.
      vi.advanceTimersByTime(200);
      seen.add(desktop.tray?.icon);
    }
    expect(seen).toEqual(new Set([null, icon]));
  });

  test('stand beside the icon on macOS', () => {
    const desktop = start('darwin');
    for (const [unread, title] of [
      [12, ' 12'],
      [0, ''],
    ] as const) {
      count(desktop, unread);
      // Longer than one blink on Windows, to show that the icon stays as it is here.
      vi.advanceTimersByTime(600);
      expect(desktop.tray).toMatchObject({ title, icon: 'resources/tray/macTray@3x.png' });
    }
    expect(desktop.window?.flashing).toBe(false);
  });

  test('have no place on Linux', () => {
    const desktop = start('linux');
    count(desktop, 3);
    expect(desktop.tray).toBeUndefined();
  });
});

describe('a capture', () => {
  const picture = new Uint8Array([1, 2, 3]);
  const keys = 'CommandOrControl+shift+a';
  const fromPage = (desktop: FakeDesktop) => desktop.send('screenshots-start', [{}]);
  const fromKeys = (desktop: FakeDesktop) => desktop.pressKeys(keys);

  test.each([
    ['the page', fromPage],
    ['the keys', fromKeys],
  ])('from %s brings its picture to the page', async (_name, begin) => {
    const desktop = start('win32');
    begin(desktop);
    // The capture window has the focus now; asking again changes nothing.
    Object.assign(desktop.window!, { focused: false, visible: false });
    // A capture is running, so this call returns early and the first asker is kept. Were it to
    // start anew, the unfocused window would no longer get the picture, and "capture" would be
    // noted twice.
    fromKeys(desktop);
    expect(await desktop.capture?.finish('confirm', picture)).toBe('done');
    const [path] = [...desktop.written.keys()];
    expect(path).toMatch(/^\/temporary\/[\w-]+\.png$/);
    expect(desktop.toPage).toEqual([['screenshots-ok', { filePath: path, data: picture }]]);
    expect(desktop.window).toMatchObject({ visible: true });
    expect(desktop.happened).toEqual(['capture']);
    expect(desktop.capture).toBeUndefined();
  });

  test('that is cancelled or saved elsewhere only shows the window', async () => {
    const desktop = start('win32');
    fromPage(desktop);
    desktop.window!.visible = false;
    desktop.capture?.cancelled();
    expect(desktop.window).toMatchObject({ visible: true });

    fromPage(desktop);
    // No file is chosen yet, so the dialog counts as cancelled and the capture stays open. That is
    // why finish() can be called on it again.
    expect(await desktop.capture?.finish('save', picture)).toBe('open');
    desktop.chosenFile = '/home/me/a.png';
    expect(await desktop.capture?.finish('save', picture)).toBe('done');
    expect(desktop.written.get('/home/me/a.png')).toBe(picture);
    // A saved picture ends the capture without a result, so the page hears nothing of it.
    expect(desktop.toPage).toEqual([]);
  });

  test('made over another program is only written', async () => {
    const desktop = start('win32');
    // Hides the window and takes its focus, so the keys start a capture without an asker. The
    // picture is still written, but no window is shown for it.
    desktop.closeWindow();
    fromKeys(desktop);
    await desktop.capture?.finish('confirm', picture);
    expect(desktop.written.size).toBe(1);
    expect(desktop.toPage).toEqual([]);
    expect(desktop.window).toMatchObject({ visible: false });
  });

  test('that can not be written stays open', async () => {
    const desktop = start('win32');
    fromPage(desktop);
    desktop.diskFails = true;
    // The capture is closed only after a successful write. A failure therefore leaves it in place,
    // and the second attempt succeeds with the same picture.
    expect(await desktop.capture?.finish('confirm', picture)).toBe('failed');
    desktop.diskFails = false;
    expect(await desktop.capture?.finish('confirm', picture)).toBe('done');
  });
});

describe('updates', () => {
  const release = { version: '1.0.9', releaseNotes: '更快' };

  test('go step by step, as the page asks', () => {
    const desktop = new FakeDesktop('win32').start();
    // A whole day passes without a check, since checking is left to the page. This test skips the
    // helper above in order to see the feed.
    vi.advanceTimersByTime(24 * 60 * 60 * 1000);
    expect(desktop.happened).toEqual(['feed https://updates.example.com/v1/common/pcupdater/']);

    desktop.send('check-update');
    desktop.updater.notAvailable({ version: '1.0.8', releaseNotes: '' });
    desktop.send('check-update');
    desktop.updater.available(release);
    desktop.send('update-app');
    // Rounded down to 99, so the page isn't told 100 before the download is complete.
    desktop.updater.progress({ percent: 99.99 });
    desktop.updater.downloaded(release);
    expect(desktop.happened.slice(1)).toEqual(['check', 'check', 'download']);
    expect(desktop.toPage).toEqual([
      ['update-not-available', { version: '1.0.8', releaseNotes: '' }],
      ['update-available', release],
      ['download-progress', 99],
      ['update-downloaded', release],
    ]);
  });

  test('that fail are told to the page, and the program goes on', () => {
    const desktop = start('win32');
    desktop.updater.error(new TypeError('no network'));
    desktop.send('install-update');
    // Errors reach the page as plain name and message. The second one comes from asking to install
    // when nothing was downloaded, and the empty notes below show that this doesn't close the
    // page.
    expect(desktop.toPage).toEqual([
      ['update-error', { name: 'TypeError', message: 'no network' }],
      ['update-error', { name: 'Error', message: '没有已下载的更新' }],
    ]);
    expect(desktop.happened).toEqual([]);
  });

  test('that fail to install bring the program back', () => {
    const desktop = start('win32');
    desktop.updater.downloaded(release);
    desktop.send('install-update');
    desktop.updater.error(new Error('installer refused'));
    // The page is already gone when the installer fails, so the only way back is a new process. It
    // exits at once: the clock isn't advanced here.
    expect(desktop.happened.slice(-3)).toEqual(['install', 'relaunch', 'exit 0']);
  });

  test.each(['', 'http://updates.example.com/'])('need an HTTPS server: "%s"', (server) => {
    const desktop = new FakeDesktop('win32', server).start();
    desktop.send('check-update');
    // Not even a feed is noted, so the updater was never started; the page gets an error in answer
    // to its request.
    expect(desktop.happened).toEqual([]);
    expect(desktop.toPage).toMatchObject([['update-error', {}]]);
  });
});

describe('strangers', () => {
  test.each([
    ['a frame inside the page', { mainFrame: false }],
    ['another page', { address: 'https://example.com/' }],
  ])('%s is not heard and gets no camera', (_name, from) => {
    const desktop = start('darwin');
    desktop.send('check-update', [], from);
    expect(desktop.happened).toEqual([]);
    // A one-way message from a stranger is dropped silently, but a request that expects an answer
    // is refused with an error.
    expect(() => desktop.send('get-media-access-status', ['camera'], from)).toThrow();
    const sender = { mainFrame: true, address: desktop.page };
    expect(desktop.events.mayUseDevices(sender)).toBe(true);
    // Differs from the accepted sender in a single property, so either one alone is enough for a
    // refusal.
    expect(desktop.events.mayUseDevices({ ...sender, ...from })).toBe(false);
  });

  test('addresses never open in the shell', () => {
    const desktop = start('win32');
    desktop.events.opens('https://example.com/a');
    desktop.events.opens('file:///etc/passwd');
    // Refusing to navigate also has an effect: the web address is handed to the system, as the
    // list at the end shows. The file address goes nowhere, and the shell's own page may change
    // its query.
    expect(desktop.events.mayNavigate('https://example.com/b')).toBe(false);
    expect(desktop.events.mayNavigate('file:///etc/passwd')).toBe(false);
    expect(desktop.events.mayNavigate(`${desktop.page}?sid=2`)).toBe(true);
    expect(desktop.outside).toEqual(['https://example.com/a', 'https://example.com/b']);
  });
});

// The system's dialog is expected in one case only: camera on macOS without access so far. For the
// screen there the status is passed on unasked, and an unsupported system or an unknown type gives
// "unknown" whatever the status says.
test.each([
  ['darwin', 'camera', 'denied', 'granted', ['ask for camera']],
  ['darwin', 'camera', 'granted', 'granted', []],
  ['darwin', 'screen', 'denied', 'denied', []],
  ['win32', 'microphone', 'denied', 'denied', []],
  ['linux', 'camera', 'granted', 'unknown', []],
  ['darwin', 'keyboard', 'granted', 'unknown', []],
] as const)(
  'on %s access to the %s, %s, is answered with %s',
  async (platform, type, status, answer, asked) => {
    const desktop = start(platform);
    desktop.access.status = status;
    expect(await desktop.send('get-media-access-status', [type])).toBe(answer);
    expect(desktop.happened).toEqual(asked);
  },
);

test('the menu bar of macOS leads to the conversations; other systems have none', () => {
  const desktop = start('darwin');
  desktop.closeWindow();
  desktop.choose('切换会话');
  expect(desktop.toPage).toEqual([['show-conversations']]);
  expect(desktop.window).toMatchObject({ visible: true });
  // Null and not undefined: the shell has to ask for no menu explicitly, not just leave it unset.
  expect(start('win32').menu).toBeNull();
  expect(start('linux').menu).toBeNull();
});
