/*
 * Builds the shell into a temporary folder and runs the resulting bundles inside Node, with fakes
 * in place of the desktop runtime. `standIn` makes those fakes along with the lists and maps in
 * which they note calls, and `load` evaluates a built file against them. The tests then read the
 * notes and call the captured handlers as the runtime would. The bundles must be on disk before a
 * test loads one, which `beforeAll` sees to.
 */
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { shellChannelNames } from '../../src/base/Service/shellChannels.ts';
import { buildShell } from '../build.ts';

/** The files that the runtime gets, loaded in Node with a stand-in for it that notes what they ask for. */
const folder = mkdtempSync(join(tmpdir(), 'corvale-shell-'));
/**
 * A subfolder, because the main program looks for the page in `../build`, beside its own folder;
 * the first test puts the settings there.
 */
const built = join(folder, 'shell');

beforeAll(async () => {
  await buildShell(built);
});
afterAll(() => rmSync(folder, { recursive: true }));

/** Runs a built file with these packages; any other import fails, unless it's Node's own. */
function load(file: string, packages: Record<string, unknown>, node = true): void {
  const require = (name: string) => {
    if (name in packages) return packages[name];
    if (node && name.startsWith('node:')) return createRequire(import.meta.url)(name);
    throw new Error(`Can't import ${name}`);
  };
  // The bundle's text becomes a function body, with `require` and `__dirname` as its parameters.
  // `__dirname` is the built folder, so that paths such as the preload's lead to files that the
  // build really made.
  new Function('require', '__dirname', readFileSync(join(built, file), 'utf8'))(require, built);
}

interface WindowOptions {
  webPreferences: { preload: string };
}

function standIn() {
  const windows: { options: WindowOptions; page: string; ipc: string[] }[] = [];
  const asked: string[] = [];
  const handlers: string[] = [];
  const icons: string[] = [];
  // Shortcut to callback, so that a test can press the keys by calling it.
  const keys = new Map<string, () => void>();
  const openHandlers: ((details: { url: string }) => unknown)[] = [];
  const permissionChecks: ((page: null, permission: string, origin: string, details: object) => boolean)[] =
    [];

  class BrowserWindow extends EventEmitter {
    readonly note = { options: {} as WindowOptions, page: '', ipc: [] as string[] };
    readonly webContents = Object.assign(new EventEmitter(), {
      session: {
        setPermissionRequestHandler: vi.fn(),
        setPermissionCheckHandler: (check: (typeof permissionChecks)[number]) => permissionChecks.push(check),
      },
      setWindowOpenHandler: (handler: (details: { url: string }) => unknown) => openHandlers.push(handler),
      ipc: {
        on: (name: string) => this.note.ipc.push(name),
        handle: (name: string) => this.note.ipc.push(name),
      },
    });
    constructor(options: WindowOptions) {
      super();
      this.note.options = options;
      // The note goes in by reference, so a page loaded or a channel registered later still shows
      // up in `windows`.
      windows.push(this.note);
    }
    setAlwaysOnTop() {}
    isFocused() {
      return true;
    }
    async loadURL(page: string) {
      this.note.page = page;
    }
    async loadFile(page: string) {
      // Kept as a file address, as the runtime would have it, so that the test can look the page
      // up on disk.
      this.note.page = pathToFileURL(page).href;
    }
  }

  const app = Object.assign(new EventEmitter(), {
    isPackaged: true,
    getPath: (name: string) => `/${name}`,
    getAppPath: () => join(import.meta.dirname, '..'),
    setPath: (name: string, path: string) => asked.push(`${name} ${path}`),
    setAppUserModelId: () => {},
    // `push` returns the new length, so this notes the call and grants the lock in one go; a
    // refusal would send the program down its quitting branch.
    requestSingleInstanceLock: () => asked.push('lock') > 0,
    whenReady: async () => void asked.push('ready'),
  });
  const files = new Map<string, (request: { url: string }) => unknown>();
  // The screen source in the fake below has no `display_id`, so the capture falls back to the
  // first source instead of matching this id.
  const display = { id: 1, bounds: {}, size: { width: 800, height: 600 }, scaleFactor: 2 };
  const electron = {
    app,
    BrowserWindow,
    desktopCapturer: { getSources: async () => [{ thumbnail: { isEmpty: () => false, toPNG: () => [] } }] },
    globalShortcut: { register: (name: string, pressed: () => void) => keys.set(name, pressed) },
    ipcMain: { on: (name: string) => handlers.push(name), handle: (name: string) => handlers.push(name) },
    Menu: { setApplicationMenu: () => {} },
    net: { fetch: async (url: string) => new Response(url) },
    protocol: {
      registerSchemesAsPrivileged: ([{ scheme }]: { scheme: string }[]) => asked.push(`scheme ${scheme}`),
      handle: (scheme: string, answer: (request: { url: string }) => unknown) => files.set(scheme, answer),
    },
    nativeImage: {
      createFromPath(path: string) {
        icons.push(path);
        return { setTemplateImage: () => {} };
      },
    },
    screen: { getCursorScreenPoint: () => ({}), getDisplayNearestPoint: () => display },
    Tray: class extends EventEmitter {},
  };
  const autoUpdater = Object.assign(new EventEmitter(), { setFeedURL: vi.fn() });
  const log = { info() {}, error: vi.fn() };
  const packages = { electron, 'electron-log/main': log, 'electron-updater': { autoUpdater } };
  return { packages, windows, asked, handlers, icons, keys, files, openHandlers, permissionChecks, log };
}

test('the process starts with one isolated window and a handler for every channel of the page', async () => {
  const runtime = standIn();
  load('main.cjs', runtime.packages);
  // The window opens only after `whenReady` settles, so `load` returns before there is one.
  await vi.waitFor(() => expect(runtime.windows).toHaveLength(1));
  // The runtime takes the page's scheme and the profile's folder, where logins lie, only before it is ready.
  expect(runtime.asked).toEqual(['scheme corvale', 'userData /appData/苍屿', 'lock', 'ready']);
  // Sorted on both sides, since the order of registration doesn't matter; a channel left out or
  // registered twice still fails.
  expect(runtime.handlers.sort()).toEqual(
    [...shellChannelNames('send'), ...shellChannelNames('invoke')].sort(),
  );

  const [main] = runtime.windows;
  expect(main?.page).toBe('corvale://app/index.html');
  const answer = runtime.files.get('corvale')!;
  // The settings are read for each HTML answer, so they must exist before the page is asked for.
  mkdirSync(join(folder, 'build'));
  writeFileSync(
    join(folder, 'build/settings.js'),
    "window.corvaleSettings = { serviceURL: 'https://im.test/' };",
  );
  const page = (await answer({ url: main!.page })) as Response;
  // The fake `net.fetch` answers with the address it was given, so the body tells which file was
  // chosen.
  expect(await page.text()).toBe(pathToFileURL(join(folder, 'build/index.html')).href);
  expect(page.headers.get('content-security-policy')).toContain('https://im.test');
  // `..%2fshell` is a single path segment to a URL parser, so the dots aren't resolved away and
  // reach the handler. The answer must be 404 although `shell/main.cjs` does exist beside `build`.
  expect(await answer({ url: 'corvale://app/..%2fshell/main.cjs' })).toMatchObject({ status: 404 });
  expect(runtime.openHandlers[0]?.({ url: 'file:///etc/passwd' })).toEqual({ action: 'deny' });
  // The null page stands for a check that belongs to no window. Then the origin alone decides, and
  // only for notifications, so `media` is refused even to the shell's own page.
  const allows = (permission: string, origin: string) =>
    runtime.permissionChecks[0]?.(null, permission, origin, { isMainFrame: false });
  expect(allows('notifications', 'corvale://app/')).toBe(true);
  expect(allows('notifications', 'https://example.com/')).toBe(false);
  expect(allows('media', 'corvale://app/')).toBe(false);

  // Pressing the shortcut opens the capture window, which becomes the second entry in `windows`.
  runtime.keys.get('CommandOrControl+shift+a')?.();
  const capture = runtime.windows[1];
  expect(existsSync(new URL(capture?.page ?? ''))).toBe(true);
  for (const window of [main, capture]) {
    const { preload, ...preferences } = window!.options.webPreferences;
    expect(preferences).toMatchObject({ contextIsolation: true, sandbox: true, nodeIntegration: false });
    expect(existsSync(preload)).toBe(true);
  }
  // Errors such as a page that fails to load are logged and not thrown, so the log has to be
  // checked as well.
  expect(runtime.log.error).not.toHaveBeenCalled();
});

test('the bridges import nothing but the runtime', () => {
  const exposed: Record<string, unknown> = {};
  const electron = {
    contextBridge: {
      exposeInMainWorld(name: string, value: unknown) {
        exposed[name] = value;
      },
    },
    ipcRenderer: {},
  };
  // A sandboxed preload can't load arbitrary modules, so `false` refuses Node's own too, and a
  // stray import throws while the file loads.
  load('preload.cjs', { electron }, false);
  load('capturePreload.cjs', { electron }, false);
  expect(exposed).toMatchObject({
    poweredByShell: true,
    ipc: { send: expect.any(Function) },
    captureTool: {},
  });
});

test.each(['resources/tray/128x128.png', 'resources/tray/macTray@3x.png', 'resources/icon.png'])(
  '%s is there',
  (icon) => expect(existsSync(join(import.meta.dirname, '..', icon))).toBe(true),
);
