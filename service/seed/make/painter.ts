/*
 * Turns a drawing into a picture file by showing it as a whole page and taking a screenshot, which
 * is why callers must await one picture before they start another on the same page.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from '@playwright/test';

const folder = fileURLToPath(new URL('../files/', import.meta.url));

/** Makes sample pictures of drawings, in a browser's page. */
export const painter =
  (page: Page) =>
  async (name: string, width: number, height: number, drawing: string): Promise<void> => {
    await page.setViewportSize({ width, height });
    await page.setContent(`<style>*{margin:0}svg{display:block;width:100vw;height:100vh}</style>${drawing}`);
    // An ending other than .png gives a JPEG.
    const type = name.endsWith('.png') ? 'png' : 'jpeg';
    await page.screenshot({
      path: join(folder, name),
      type,
      ...(type === 'jpeg' ? { quality: 82 } : { omitBackground: true }),
    });
  };

/**
 * With slice, a drawing fills a frame of other proportions and loses the overhang.
 */
export const svg = (width: number, height: number, body: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid slice">${body}</svg>`;
