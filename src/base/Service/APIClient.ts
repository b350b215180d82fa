import axios, {
  type AxiosProgressEvent,
  type AxiosRequestConfig,
  type AxiosResponse,
  type InternalAxiosRequestConfig,
  type ResponseType,
} from 'axios';
import { im } from '../../im';
import { ConnectStatus } from '../../im/api';
import type { RequestFailure } from '../Utils/Failure';

/** A line that swallows what is sent never says so: a request that hears nothing for so long has no answer. */
const SILENCE_MS = 30_000;
/** Where the service has to work before it answers. */
const WORK_MS = 120_000;
/** Of a slow line, in bytes a millisecond: what has left the page may still be waiting in front of it. */
const SLOW_LINE = 20;
/** Browsers keep so many connections to a service. */
const CONNECTIONS = 6;
/** In px: so far from sight they load pictures on a slow line. */
const PICTURES_AHEAD = 2500;

/** Requests that have a connection, since something of them has left or come. */
const underway = new Set<object>();

/**
 * Ids of messages may come as numbers, of which `JSON.parse` would drop the last digits: makes texts of them. What
 * somebody has written can't look like one, since quotes within a text have a backslash before them.
 */
function keepMessageIDs(reply: unknown): unknown {
  return typeof reply === 'string' ? reply.replace(/("message_id"\s*:\s*)(\d{16,})/g, '$1"$2"') : reply;
}

/**
 * The HTTP client under `APIClient`, for multipart uploads with progress: same base address, login token
 * and rejections. It sends the token to every address, so never give it one that another user chose.
 */
export const http = axios.create({
  adapter: sendWhileHeard,
  timeout: SILENCE_MS,
  transformResponse: [keepMessageIDs, ...[axios.defaults.transformResponse ?? []].flat()],
});

export class APIClientConfig {
  /** Gives the current token; read anew for each request. */
  tokenCallback?: () => string | undefined;
  private url = '';

  /** Address that all request paths are relative to, ending in "/api/v1/". */
  get apiURL(): string {
    return this.url;
  }
  set apiURL(url: string) {
    this.url = url;
    http.defaults.baseURL = url;
  }
}

/** A typed result that fills itself from the reply's JSON. */
export interface APIResp {
  fill(json: unknown): void;
}

export interface RequestConfig {
  /** Query parameters; those without a value are left out. */
  param?: Record<string, unknown>;
  /** The body of a DELETE. */
  data?: unknown;
  /** Of a GET; JSON when absent. */
  responseType?: ResponseType;
  signal?: AbortSignal;
  /** Of a POST or PUT with a small body: it still arrives when the page is left meanwhile. */
  keepalive?: boolean;
  /** The service may be silent for two minutes while it works on the answer. */
  slow?: boolean;
  /** Makes the objects that the reply (or each element of it) is filled into. */
  resp?: () => APIResp;
}

/**
 * All requests to the service. Every failure rejects with a `RequestFailure`, whose `msg` can be shown.
 * Callers percent-encode what they put into a path.
 */
export class APIClient {
  static readonly shared = new APIClient();

  readonly config = new APIClientConfig();
  /** Called on each 401: `loginExpired` of the application, and never its `logout`. */
  logoutCallback?: () => void;

  private constructor() {
    http.interceptors.request.use((request) => {
      const token = this.config.tokenCallback?.();
      if (token) request.headers.set('token', token);
      return request;
    });
    http.interceptors.response.use(undefined, (error) => Promise.reject(this.failure(error)));
  }

  // biome-ignore lint/suspicious/noExplicitAny: reply shapes belong to the callers
  get<T = any>(url: string, config?: RequestConfig): Promise<T> {
    return this.wrapResult<T>(
      http.get(url, { ...commonConfig(config), responseType: config?.responseType }),
      config,
    );
  }

  // biome-ignore lint/suspicious/noExplicitAny: reply shapes belong to the callers
  post<T = any>(url: string, data?: unknown, config?: RequestConfig): Promise<T> {
    return this.wrapResult<T>(http.post(url, data, writeConfig(config)), config);
  }

  // biome-ignore lint/suspicious/noExplicitAny: reply shapes belong to the callers
  put<T = any>(url: string, data?: unknown, config?: RequestConfig): Promise<T> {
    return this.wrapResult<T>(http.put(url, data, writeConfig(config)), config);
  }

  // biome-ignore lint/suspicious/noExplicitAny: reply shapes belong to the callers
  delete<T = any>(url: string, config?: RequestConfig): Promise<T> {
    return this.wrapResult<T>(http.delete(url, { ...commonConfig(config), data: config?.data }), config);
  }

  async wrapResult<T>(reply: Promise<AxiosResponse>, config?: RequestConfig): Promise<T> {
    const { data } = await reply;
    const make = config?.resp;
    if (!make) return data;
    if (!data) return undefined as T;
    const filled = (json: unknown) => {
      const result = make();
      result.fill(json);
      return result;
    };
    return (Array.isArray(data) ? data.map(filled) : filled(data)) as T;
  }

  private failure(error: unknown): RequestFailure {
    const response = axios.isAxiosError(error) ? error.response : undefined;
    forgetRequest(error);
    forgetRequest(response);
    const status = response?.status;
    if (status === 400) return { error, msg: response?.data?.msg, status };
    if (status === 404) return { error, msg: '请求地址没有找到（404）', status };
    if (status === 401) {
      this.logoutCallback?.();
      return { error, msg: '', status };
    }
    return { error, msg: '未知错误', status };
  }
}

function commonConfig({ param, signal, slow }: RequestConfig = {}): AxiosRequestConfig {
  return { params: param, signal, ...(slow && { timeout: WORK_MS }) };
}

function writeConfig(config: RequestConfig = {}): AxiosRequestConfig {
  const { keepalive } = config;
  // Only `fetch` can outlive the page and carry the token's header at once.
  return { ...commonConfig(config), ...(keepalive && { adapter: 'fetch', fetchOptions: { keepalive } }) };
}

/** Ends a request after its `timeout`, which begins anew whenever a part of it has left or come. */
async function sendWhileHeard(config: InternalAxiosRequestConfig): Promise<AxiosResponse> {
  const { timeout = SILENCE_MS, data, signal, onUploadProgress, onDownloadProgress } = config;
  const outer = signal as AbortSignal | undefined;
  // Safari lacks `AbortSignal.any` before 17.4.
  const ending = new AbortController();
  const end = () => ending.abort();
  const began = performance.now();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const heard = (patience = timeout) => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (performance.now() - began < WORK_MS && mayWaitForOthers(config)) heard();
      else end();
    }, patience);
  };
  const left = (progress: AxiosProgressEvent) => {
    underway.add(config);
    const { loaded, total } = progress;
    // Nothing more will be heard of a file until the service has dealt with it.
    const isFile = data instanceof FormData && loaded === total;
    heard(isFile ? Math.min(WORK_MS, timeout + loaded / SLOW_LINE) : timeout);
    onUploadProgress?.(progress);
  };
  const came = (progress: AxiosProgressEvent) => {
    underway.add(config);
    heard();
    onDownloadProgress?.(progress);
  };
  heard();
  outer?.addEventListener('abort', end);
  if (outer?.aborted) end();
  try {
    return await axios.getAdapter(['xhr', 'http'])({
      ...config,
      timeout: 0,
      signal: ending.signal,
      onUploadProgress: data && left,
      onDownloadProgress: came,
    });
  } finally {
    clearTimeout(timer);
    outer?.removeEventListener('abort', end);
    underway.delete(config);
  }
}

/**
 * On a slow line pictures and files may take all connections: what is asked for meanwhile hasn't even left the page.
 */
function mayWaitForOthers(request: object): boolean {
  if (im.connectManager.status !== ConnectStatus.Connected) return false;
  const pictures = [...document.images].filter((image) => {
    if (image.complete) return false;
    const { top, bottom } = image.getBoundingClientRect();
    return bottom > top && bottom > -PICTURES_AHEAD && top < innerHeight + PICTURES_AHEAD;
  });
  // One that has a connection waits for none, or silent ones would keep each other alive.
  const requests = underway.has(request) ? 0 : underway.size;
  return pictures.length + requests >= CONNECTIONS;
}

/** Browsers log whole rejections that nobody handles: the token and what was sent must not be in them. */
function forgetRequest(holder: unknown): void {
  if (typeof holder === 'object' && holder) Object.assign(holder, { config: undefined, request: undefined });
}
