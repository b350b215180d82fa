import type { CSSProperties, ReactNode } from 'react';

/** The skin of a sender's bubbles, or the account's own chat background. */
export interface DecorationAppearance {
  url: string;
  /** Changes whenever the picture does. */
  version?: string;
  /** Draws more than the still picture could. May throw while drawing. */
  render?: (options: { className: string; mirrored: boolean }) => ReactNode;
  /** Geometry and colours that the skin gives the bubble. */
  layout?: (outgoing: boolean) => { wrapper?: CSSProperties; bubble?: CSSProperties };
}

/** Names one message, so that the service can tell whose skin it wears. */
export interface MessageAppearanceProof {
  channelID: string;
  channelType: number;
  deviceUUID: string;
  messageID: string;
  messageSeq: number;
}

export type AppearanceListener = (appearance: DecorationAppearance | null) => void;
export type StopAppearance = (() => void) & { setActive: (active: boolean) => void };

/** What a feature that owns decorations implements. */
export interface DecorationAppearanceProvider {
  subscribeMessageAppearance(
    proof: MessageAppearanceProof,
    listener: AppearanceListener,
    visible: boolean,
  ): StopAppearance;
  subscribeAccountBackground(listener: AppearanceListener): () => void;
  /** What a subscription would hear at once. */
  knownMessageAppearance?(proof: MessageAppearanceProof): DecorationAppearance | null;
}

function answerNothing(listener: AppearanceListener): StopAppearance {
  listener(null);
  return Object.assign(() => {}, { setActive: () => {} });
}

const plain: DecorationAppearanceProvider = {
  subscribeMessageAppearance: (_proof, listener) => answerNothing(listener),
  subscribeAccountBackground: answerNothing,
};

type Bind = (
  provider: DecorationAppearanceProvider,
  forward: AppearanceListener,
  visible: boolean,
) => (() => void) & { setActive?: (active: boolean) => void };

let current = plain;
const messages = new Set<Subscription>();
const backgrounds = new Set<Subscription>();

/** A consumer's subscription, which outlives the providers that answer it. */
class Subscription {
  private active = true;
  /** Tells the answers of the present provider from late ones of earlier providers. */
  private generation = 0;
  private held?: ReturnType<Bind>;

  constructor(
    private readonly owner: Set<Subscription>,
    private readonly listener: AppearanceListener,
    private readonly subscribe: Bind,
    private visible = true,
  ) {
    owner.add(this);
  }

  bind(): void {
    const generation = ++this.generation;
    const live = () => this.active && this.generation === generation;
    this.release();
    if (!this.active) return;
    this.listener(null);
    // The consumer may have stopped, or changed the provider, on hearing that.
    if (!live()) return;
    try {
      const held = this.subscribe(
        current,
        (value) => {
          if (live()) this.listener(drawable(value));
        },
        this.visible,
      );
      if (live()) this.held = held;
      else quietly(held);
    } catch {
      if (live()) this.listener(null);
    }
  }

  stop(): void {
    if (!this.active) return;
    this.active = false;
    this.generation++;
    this.release();
    this.owner.delete(this);
  }

  setActive(visible: boolean): void {
    if (!this.active || visible === this.visible) return;
    this.visible = visible;
    quietly(() => this.held?.setActive?.(visible));
  }

  private release(): void {
    const held = this.held;
    this.held = undefined;
    if (held) quietly(held);
  }
}

function quietly(call: () => void): void {
  try {
    call();
  } catch {
    // A provider's fault must not reach the chat.
  }
}

/** The chat draws pictures only from addresses that can't carry anything else. */
function drawable(value: DecorationAppearance | null): DecorationAppearance | null {
  return value && /^(blob|https?):/i.test(value.url) ? value : null;
}

/** Installs the provider for the whole page, or none. Live subscriptions move over to it. */
export function registerDecorationAppearanceProvider(provider: DecorationAppearanceProvider | null): void {
  current = provider ?? plain;
  for (const subscription of [...messages, ...backgrounds]) subscription.bind();
}

/** True once a feature answers for decorations: until then no row needs to be watched for them. */
export function hasDecorationAppearanceProvider(): boolean {
  return current !== plain;
}

/** For the first drawing of a message: a skin that came right after it would give the bubble another size. */
export function knownMessageAppearance(proof: MessageAppearanceProof): DecorationAppearance | null {
  return drawable(current.knownMessageAppearance?.(proof) ?? null);
}

export function subscribeMessageAppearance(
  proof: MessageAppearanceProof,
  listener: AppearanceListener,
  visible = true,
): StopAppearance {
  const subscription = new Subscription(
    messages,
    listener,
    (provider, forward, active) => provider.subscribeMessageAppearance(proof, forward, active),
    visible,
  );
  subscription.bind();
  return Object.assign(() => subscription.stop(), {
    setActive: (active: boolean) => subscription.setActive(active),
  });
}

export function subscribeAccountBackground(listener: AppearanceListener): () => void {
  const subscription = new Subscription(backgrounds, listener, (provider, forward) =>
    provider.subscribeAccountBackground(forward),
  );
  subscription.bind();
  return () => subscription.stop();
}
