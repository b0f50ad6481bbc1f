import type { PortraitBatch, PortraitForm, PortraitRequest } from '../records';

export function requestOfForm({ description, params, refUrl, restyle }: PortraitForm): PortraitRequest {
  return {
    kind: restyle ? 'restyle' : 'compose',
    description,
    params,
    ...(refUrl && { refUrl }),
    ...(restyle && { sourceAvatarId: restyle.sourceAvatarId, restyleKinds: [...restyle.kinds] }),
  };
}

/** The request that orders a batch once more. */
export function requestOfBatch(batch: PortraitBatch): PortraitRequest {
  const { kind, prompt, params, refUrl, sourceAvatarId, restyleKinds = [] } = batch;
  const isRestyle = kind === 'restyle';
  return {
    kind,
    description: prompt,
    params,
    ...(refUrl && { refUrl }),
    ...(isRestyle && sourceAvatarId && { sourceAvatarId }),
    ...(isRestyle && restyleKinds.length > 0 && { restyleKinds }),
  };
}

export function formOfBatch({ prompt, params, refUrl, ...batch }: PortraitBatch): PortraitForm {
  const { kind, sourceAvatarId, restyleKinds = [] } = batch;
  return {
    description: prompt,
    params,
    ...(refUrl && { refUrl }),
    ...(kind === 'restyle' && sourceAvatarId && { restyle: { sourceAvatarId, kinds: [...restyleKinds] } }),
  };
}
