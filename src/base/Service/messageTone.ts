import { assetURL } from '../Utils/assetURL';

let tone: HTMLAudioElement | undefined;

/** The short sound of a new message. */
export function playMessageTone(): void {
  tone ??= new Audio(assetURL('./assets/msg-tip.mp3'));
  tone.currentTime = 0;
  // Browsers refuse any sound until the user has touched the page.
  tone.play().catch(() => {});
}
