/** Node has no `FileReader`, with which pages write files as data URLs. */
export class NodeFileReader {
  result: string | undefined;
  onload: (() => void) | undefined;
  onerror: (() => void) | undefined;

  readAsDataURL(file: Blob): void {
    const type = file.type || 'application/octet-stream';
    file.arrayBuffer().then(
      bytes => {
        this.result = `data:${type};base64,${Buffer.from(bytes).toString('base64')}`;
        this.onload?.();
      },
      () => this.onerror?.(),
    );
  }
}
