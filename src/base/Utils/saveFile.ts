/** Saves what an address holds under a name, through the browser's downloads. */
export function saveFile(address: string, name: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  // What another site shows instead of handing it out gets a window of its own, without a hold on this one.
  link.target = '_blank';
  link.rel = 'noopener';
  link.click();
}

/** Saves data that the page holds itself. */
export function saveBlob(blob: Blob, name: string): void {
  const address = URL.createObjectURL(blob);
  saveFile(address, name);
  URL.revokeObjectURL(address);
}
