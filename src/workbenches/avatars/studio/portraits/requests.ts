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

export function formOfBatch({ prompt, params, refUrl, ...batch }: PortraitBatch): PortraitForm {
  const { kind, sourceAvatarId, restyleKinds = [] } = batch;
  return {
    description: prompt,
    params,
    ...(refUrl && { refUrl }),
    ...(kind === 'restyle' && sourceAvatarId && { restyle: { sourceAvatarId, kinds: [...restyleKinds] } }),
  };
}

/** The request that orders a batch once more. */
export const requestOfBatch = (batch: PortraitBatch): PortraitRequest => requestOfForm(formOfBatch(batch));
