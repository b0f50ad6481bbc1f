/*
 * Collects the mask types in one registry and builds new masks from it. `registerMasks` has to run
 * before a definition is looked up or a default mask is built, since the registry starts empty.
 * Each stored definition joins a type's own behaviour with the shared params and a menu icon.
 */
import { Circle, Columns2, Diamond, Heart, PenTool, Rows3, Square, Star, Type } from 'lucide-react';
import type { Size } from '../geometry/points';
import { DefinitionRegistry } from '../model/definitionRegistry';
import { generateUUID } from '../model/ids';
import type { ElementMask, MaskParams, MaskType } from '../model/masks';
import { freeformMask } from './freeform/freeformMask';
import { SHARED_MASK_PARAMS } from './maskParams';
import type { MaskBehaviour, MaskDefinition, MaskIcon } from './records';
import {
  cinematicBarsMask,
  diamondMask,
  ellipseMask,
  heartMask,
  rectangleMask,
  starMask,
} from './shapeMasks';
import { splitMask } from './splitMask';
import { textMask } from './textMask';

interface MaskRegistration {
  definition: MaskBehaviour;
  icon: MaskIcon;
}

export class MaskRegistry extends DefinitionRegistry<MaskDefinition> {
  constructor() {
    super('mask');
  }

  registerMask({ definition, icon }: MaskRegistration): void {
    // A type's own params come before the shared ones. The list and the definition are built anew,
    // so the imported mask objects stay unchanged.
    const params = [...definition.params, ...SHARED_MASK_PARAMS];
    this.register({ key: definition.type, definition: { ...definition, params, icon } });
  }
}

/**
 * One instance serves the whole module; the functions below read and fill it.
 */
export const maskRegistry = new MaskRegistry();

/** The first registration of a type holds. */
export function registerMask(registration: MaskRegistration): void {
  // The check makes `registerMasks` repeatable: a second call adds no duplicates and keeps the
  // order.
  if (!maskRegistry.has(registration.definition.type)) maskRegistry.registerMask(registration);
}

/** Registers the masks in the order of the menu that adds one. */
export function registerMasks(): void {
  registerMask({ definition: splitMask, icon: { icon: Columns2, strokeWidth: 1 } });
  registerMask({ definition: cinematicBarsMask, icon: { icon: Rows3 } });
  registerMask({ definition: rectangleMask, icon: { icon: Square } });
  registerMask({ definition: ellipseMask, icon: { icon: Circle } });
  registerMask({ definition: heartMask, icon: { icon: Heart } });
  registerMask({ definition: diamondMask, icon: { icon: Diamond } });
  registerMask({ definition: starMask, icon: { icon: Star } });
  registerMask({ definition: textMask, icon: { icon: Type } });
  registerMask({ definition: freeformMask, icon: { icon: PenTool } });
}

/** Fails for a type that isn't registered. */
export function getMaskDefinition(type: MaskType): MaskDefinition {
  return maskRegistry.get(type);
}

export function getAllMaskDefinitions(): MaskDefinition[] {
  return maskRegistry.getAll();
}

export function withMaskId({
  mask,
  id,
}: {
  mask: { type: MaskType; params: MaskParams };
  id: string;
}): ElementMask {
  // The cast is needed because `type` and `params` arrive as separate unions, so the compiler
  // can't tell that they belong together. The caller must pass a matching pair.
  return { ...mask, id } as ElementMask;
}

/** `elementSize` is the element's displayed size in canvas pixels, where it has one. */
export function buildDefaultMask({
  maskType,
  elementSize,
}: {
  maskType: MaskType;
  elementSize?: Size;
}): ElementMask {
  // Each call generates a new id, so two masks of one type on an element can be told apart.
  return withMaskId({ mask: getMaskDefinition(maskType).buildDefault({ elementSize }), id: generateUUID() });
}
