/*
 * Looks up effects by type and builds what is stored for them: the default params and the draft of
 * an effect element. The built-in definitions are registered on the first lookup, so callers need
 * no setup step before they ask for one.
 */
import { untrimmedSpan } from '../model/buildElements';
import { DefinitionRegistry } from '../model/definitionRegistry';
import type { EffectElement, ElementDraft } from '../model/elements';
import type { ElementParams } from '../model/params';
import type { MediaTime } from '../model/time';
import { withParamDefaults } from '../params/definitions';
import { blurEffect } from './blur';
import { filterEffects } from './filters';
import type { EffectDefinition } from './records';
import { vignetteEffect } from './vignette';

export const effectRegistry = new DefinitionRegistry<EffectDefinition>('effect');

const builtIn = [blurEffect, ...filterEffects, vignetteEffect];

export function registerEffects(): void {
  for (const definition of builtIn) {
    // Runs on every lookup, so types that are already there are skipped and keep the definition
    // they have.
    if (!effectRegistry.has(definition.type)) effectRegistry.register({ key: definition.type, definition });
  }
}

/** Null for a type that this editor doesn't know. Such an effect stays stored and isn't drawn. */
export function getEffectDefinition({ effectType }: { effectType: string }): EffectDefinition | null {
  registerEffects();
  return effectRegistry.has(effectType) ? effectRegistry.get(effectType) : null;
}

export function getEffectDefaults(definition: EffectDefinition): ElementParams {
  return withParamDefaults(definition.params);
}

export function buildEffectElement({
  effectType,
  startTime,
}: {
  effectType: string;
  startTime: MediaTime;
}): ElementDraft<EffectElement> {
  // An unknown type still gives a draft: it is named after the type itself and has no params.
  const definition = getEffectDefinition({ effectType });
  return {
    type: 'effect',
    effectType,
    name: definition?.name ?? effectType,
    ...untrimmedSpan(startTime),
    params: definition ? getEffectDefaults(definition) : {},
  };
}
