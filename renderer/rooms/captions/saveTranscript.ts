/** The engine asks where the file is to lie. */
export function saveTranscript(text: string, fileName: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: 'text/plain;charset=utf-8' }));
  const link = document.createElement('a');
  link.href = address;
  link.download = fileName;
  link.click();
  // The engine takes up the address only after the click.
  setTimeout(() => URL.revokeObjectURL(address), 0);
}
