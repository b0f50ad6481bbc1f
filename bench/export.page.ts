import { mediaAsset, seconds, videoClip } from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';

export interface PlannedClip {
  /** The index of a picked file. */
  source: number;
  from: number;
  length: number;
}

/** Exports a cut of the files in the page's file field, as the dialog does by default. */
export async function exportCut(clips: PlannedClip[]): Promise<{ ms: number; bytes: number }> {
  const files = [...(document.querySelector('input')?.files ?? [])];
  const editor = openCut({
    assets: files.map((file, index) => mediaAsset(`film${index}`, { file })),
    main: clips.map(({ source, from, length }, index) =>
      videoClip(`clip${index}`, {
        mediaId: `film${source}`,
        at: index * length,
        length,
        trimStart: seconds(from),
      }),
    ),
  });
  const start = performance.now();
  const result = await editor.renderer.exportProject({
    options: { format: 'mp4', quality: 'high', includeAudio: true },
  });
  if (!result.success) throw new Error(result.error);
  return { ms: performance.now() - start, bytes: result.buffer.size };
}
