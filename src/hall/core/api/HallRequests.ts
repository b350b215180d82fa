import type { APIClient, RequestConfig } from '../../../base/Service/APIClient';
import { ZRApp } from '../../../base/Service/ZRApp';
import { responseOf } from '../../../base/Utils/Failure';
import { answeredInTime } from '../answeredInTime';
import type { HallItemBased, HallUpdate, HallWrite, Version } from '../records/common';
import { createHallRequestId } from '../requestIds';
import { HallApiError } from './HallApiError';

export type HallHttpClient = Pick<APIClient, 'get' | 'post' | 'put' | 'delete'>;

/** A request id that a caller chose, so that it can repeat the write under it. */
export type RequestId = string | undefined;

/** What all families of hall requests share. Holds nothing, repeats nothing, shows nothing. */
export class HallRequests {
  readonly httpClient: HallHttpClient;

  constructor(httpClient: HallHttpClient = ZRApp.apiClient) {
    this.httpClient = httpClient;
  }

  /** Runs one call. Whatever goes wrong is thrown as a `HallApiError`. */
  async request<Reply>(start: () => Promise<Reply>): Promise<Reply> {
    try {
      return await start();
    } catch (error) {
      await readBlobBody(error);
      throw HallApiError.from(error);
    }
  }

  updateEnvelope<Changes>(baseVersion: Version, changes: Changes): HallWrite & HallUpdate<Changes> {
    return { schema_version: 1, base_version: baseVersion, request_id: createHallRequestId(), changes };
  }

  childUpdateEnvelope<Changes>(
    baseVersion: Version,
    itemVersion: Version,
    changes: Changes,
  ): HallWrite & HallUpdate<Changes> & HallItemBased {
    return { ...this.updateEnvelope(baseVersion, changes), item_version: itemVersion };
  }

  childDeleteRequest(baseVersion: Version, itemVersion: Version): HallWrite & HallItemBased {
    return {
      schema_version: 1,
      base_version: baseVersion,
      item_version: itemVersion,
      request_id: createHallRequestId(),
    };
  }

  protected get<Reply>(path: string, param?: RequestConfig['param']): Promise<Reply> {
    return this.request(() => this.httpClient.get<Reply>(path, { param }));
  }

  /** For short answers: no screen waits for ever for one that the line has swallowed. Sums may take longer. */
  protected getSoon<Reply>(path: string, param?: RequestConfig['param']): Promise<Reply> {
    return answeredInTime(this.get(path, param));
  }

  /** The service has to add up much before it answers. */
  protected getSums<Reply>(path: string, param?: RequestConfig['param']): Promise<Reply> {
    return this.request(() => this.httpClient.get<Reply>(path, { param, slow: true }));
  }

  protected download(path: string, param?: RequestConfig['param'], signal?: AbortSignal): Promise<Blob> {
    const config: RequestConfig = { param, responseType: 'blob', signal, slow: true };
    return this.request(() => this.httpClient.get<Blob>(path, config));
  }

  protected post<Reply>(path: string, body: unknown, config?: RequestConfig): Promise<Reply> {
    return this.request(() => this.httpClient.post<Reply>(path, body, config));
  }

  protected put<Reply>(path: string, body: unknown): Promise<Reply> {
    return this.request(() => this.httpClient.put<Reply>(path, body));
  }

  protected delete<Reply>(path: string, body?: unknown): Promise<Reply> {
    return this.request(() => this.httpClient.delete<Reply>(path, { data: body }));
  }
}

/** The body of a write: the caller's own fields win over the common ones. */
export function writeBody<Sent extends object>(fields: Sent, requestId?: RequestId): HallWrite & Sent {
  return { schema_version: 1, request_id: requestId ?? createHallRequestId(), ...fields };
}

/** Joins path segments; ids may hold a slash or Chinese text. */
export function pathOf(base: string, ...segments: string[]): string {
  return [base, ...segments.map(encodeURIComponent)].join('/');
}

export function hallGroupPath(groupNo: string): string {
  return pathOf('hall/groups', groupNo);
}

export function hallDataCenterGroupPath(groupNo: string): string {
  return pathOf('hall/data-center/groups', groupNo);
}

/** Lists travel as one value; an empty one isn't sent. */
export function joined(items: string[] | undefined): string | undefined {
  return items?.length ? items.join(',') : undefined;
}

export function formOf(fields: Record<string, string | Blob>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return form;
}

/** A refused download carries the service's JSON as a file: reads it, so that its code and text are found. */
async function readBlobBody(failure: unknown): Promise<void> {
  const response = responseOf(failure);
  if (!(response?.data instanceof Blob)) return;
  try {
    const body: unknown = JSON.parse(await response.data.text());
    if (typeof body === 'object' && body) response.data = body;
  } catch {
    // Not the service's JSON: the status alone has to do.
  }
}
