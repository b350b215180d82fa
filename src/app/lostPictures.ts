import { onConnected } from '../base/Service/onConnected';

/** A browser never asks again for a picture that it couldn't get, such as those of a chat opened without a network. */
export function bringLostPictures(): void {
  onConnected(() => {
    for (const picture of document.images) {
      const { src, complete, naturalWidth } = picture;
      if (src && complete && !naturalWidth) picture.src = src;
    }
  });
}
