/**
 * Bounds for decoration files: 10 MiB, and 2048 × 2048 pixels at most.
 */
export const decorationAssetLimits = {
  bytes: 10_485_760,
  side: 2048,
  pixels: 4_194_304,
  digest: /^[a-f0-9]{64}$/,
  id: /^[A-Za-z0-9._-]{1,128}$/,
  mimeTypes: ['image/png', 'image/webp', 'application/x-pag'] as readonly string[],
} as const;

export const PAG_MIME_TYPE = 'application/x-pag';
