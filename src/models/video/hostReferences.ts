import type { GenerationPhase, ModelRequest, OnPhase } from '../contract/generationParams';
import { type ReferenceLists, referencesOf } from '../contract/requestFields';
import { type HostingOptions, hostReferenceMedia } from '../media/hosting';
import { probeMediaSeconds } from '../media/probes';

type UploadPhase = Extract<GenerationPhase, { kind: 'upload' }>;

/** The largest file that an upstream takes, and what the user reads about a larger one. */
export const atMost = (megabytes: number, oversizeMessage?: string): HostingOptions => ({
  maxBytes: megabytes * 1024 * 1024,
  oversizeMessage,
});

/** Several uploads that run at the same time, counted as one. */
function joinUploads(onPhase: OnPhase | undefined) {
  const uploads: UploadPhase[] = [];
  const sum = (field: 'done' | 'total') => uploads.reduce((total, upload) => total + upload[field], 0);
  return (): OnPhase => {
    const place = uploads.push({ kind: 'upload', done: 0, total: 0 }) - 1;
    return phase => {
      if (phase.kind === 'upload') uploads[place] = phase;
      onPhase?.({ kind: 'upload', done: sum('done'), total: sum('total') });
    };
  };
}

/** Makes the references of all kinds reachable for an upstream, side by side and in their order. */
export async function hostReferences(
  { images, videos, audios }: ReferenceLists,
  onPhase?: OnPhase,
  limits: Partial<Record<keyof ReferenceLists, HostingOptions>> = {},
): Promise<ReferenceLists> {
  const nextPart = joinUploads(onPhase);
  const [hostedImages, hostedVideos, hostedAudios] = await Promise.all([
    hostReferenceMedia(images, { ...limits.images, kind: 'image', onPhase: nextPart() }),
    hostReferenceMedia(videos, { ...limits.videos, kind: 'video', onPhase: nextPart() }),
    hostReferenceMedia(audios, { ...limits.audios, kind: 'audio', onPhase: nextPart() }),
  ]);
  return { images: hostedImages, videos: hostedVideos, audios: hostedAudios };
}

/** Hosts the references and measures the first video, for routes that bill or send its seconds. */
export async function hostAndMeasureSource(...hosting: Parameters<typeof hostReferences>) {
  const [source] = hosting[0].videos;
  const [references, sourceSeconds] = await Promise.all([
    hostReferences(...hosting),
    source ? probeMediaSeconds(source, 'video') : undefined,
  ]);
  return { references, sourceSeconds };
}

/** The request, for an upstream that takes only pictures. */
export async function withHostedImages(request: ModelRequest): Promise<ModelRequest> {
  const { images } = referencesOf(request);
  return {
    ...request,
    referenceImages: await hostReferenceMedia(images, { kind: 'image', onPhase: request.onPhase }),
  };
}
