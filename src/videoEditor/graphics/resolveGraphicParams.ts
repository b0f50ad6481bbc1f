import { sampleParams } from '../animation/resolveParams';
import type { GraphicElement } from '../model/elements';
import type { ElementParams } from '../model/params';
import type { MediaTime } from '../model/time';
import { readParamValue } from '../params/definitions';
import { getGraphicDefinition } from './graphicRegistry';

/** Reads only the shape's own params: its picture is cached by them, and a move must not redraw it. */
export function resolveGraphicParams({
  element: { definitionId, params, animations },
  localTime,
}: {
  element: Pick<GraphicElement, 'definitionId' | 'params' | 'animations'>;
  localTime: MediaTime;
}): ElementParams {
  const own = getGraphicDefinition({ definitionId }).params.map(param => [
    param.key,
    readParamValue(param, params),
  ]);
  return sampleParams({ params: Object.fromEntries(own), animations, localTime });
}
