import axios, {
  type AxiosRequestConfig,
  type AxiosResponse,
  type GenericAbortSignal,
  type ResponseType,
} from 'axios';
import type { RequestFailure } from '../Utils/Failure';

/**
 * The HTTP client under `APIClient`, for multipart uploads with progress: same base address, login token
 * and rejections. It sends the token to every address, so never give it one that another user chose.
 */
export const http = axios.create();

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
  signal?: GenericAbortSignal;
  /** Of a POST or PUT with a small body: it still arrives when the page is left meanwhile. */
  keepalive?: boolean;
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
      http.get(url, { params: config?.param, responseType: config?.responseType, signal: config?.signal }),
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
    return this.wrapResult<T>(
      http.delete(url, { params: config?.param, data: config?.data, signal: config?.signal }),
      config,
    );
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

function writeConfig(config: RequestConfig = {}): AxiosRequestConfig {
  const { param, signal, keepalive } = config;
  // Only `fetch` can outlive the page and carry the token's header at once.
  return { params: param, signal, ...(keepalive && { adapter: 'fetch', fetchOptions: { keepalive } }) };
}

/** Browsers log whole rejections that nobody handles: the token and what was sent must not be in them. */
function forgetRequest(holder: unknown): void {
  if (typeof holder === 'object' && holder) Object.assign(holder, { config: undefined, request: undefined });
}
