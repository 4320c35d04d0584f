/** Goes where the person's downloads go. */
export function saveBlob(name: string, content: Blob): void {
  const address = URL.createObjectURL(content);
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
  // The engine takes the content over while it handles the click.
  setTimeout(() => URL.revokeObjectURL(address), 0);
}
