import { mediaAsset, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';

export interface PlannedCut {
  /** `source` is the index of a picked file. All times are in seconds. */
  clips: { source: number; from: number; length: number }[];
  captions?: { text: string; at: number; length: number }[];
  /** Around the start of the clip of that index. */
  dissolve?: { into: number; length: number };
  /** How much every clip is enlarged. */
  zoom?: number;
}

/** Exports a cut of the files in the page's file field, as the dialog does by default. */
export async function exportCut({ clips, captions = [], dissolve, zoom = 1 }: PlannedCut) {
  const files = [...(document.querySelector('input')?.files ?? [])];
  const films = clips.map(({ source, from, length }, index) =>
    videoClip(`clip${index}`, {
      mediaId: `film${source}`,
      at: index * length,
      length,
      trimStart: seconds(from),
      trimEnd: seconds(length),
      params: { 'transform.scaleX': zoom, 'transform.scaleY': zoom },
    }),
  );
  const transitions = dissolve && [
    {
      id: 'dissolve',
      type: 'dissolve',
      leftElementId: `clip${dissolve.into - 1}`,
      rightElementId: `clip${dissolve.into}`,
      duration: seconds(dissolve.length),
    },
  ];
  const params = { fontSize: 5, 'transform.positionY': 440 };
  const texts = captions.map(({ text, ...span }) => textClip(text, { ...span, params }));
  const editor = openCut({
    assets: files.map((file, index) => mediaAsset(`film${index}`, { file })),
    main: track('main', films, { transitions }),
    overlay: [track('captions', texts, { type: 'text' })],
  });
  const start = performance.now();
  const result = await editor.renderer.exportProject({
    options: { format: 'mp4', quality: 'high', includeAudio: true },
  });
  if (!result.success) throw new Error(result.error);
  return { ms: performance.now() - start, bytes: result.buffer.size };
}
