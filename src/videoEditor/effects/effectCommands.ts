/*
 * Edits the list of effects that a visual element carries: adding, removing, switching on and off,
 * setting params and changing the order. Each command gives ElementCommand an `editElement` that
 * takes the element and returns a changed copy, without writing to the one it was given. Where
 * there is nothing to change, it returns that same element, and the tracks then stay as they were.
 * Effects are found by id, except when reordering, which goes by position in the list.
 */
import { withoutProperties } from '../animation/channels';
import { isPathOfEffect } from '../animation/propertyPaths';
import { ElementCommand } from '../core/commands/ElementCommand';
import { editorLog } from '../log';
import { type ElementRef, isVisualElement, type TimelineElement } from '../model/elements';
import { generateUUID } from '../model/ids';
import { clamp } from '../model/numbers';
import type { ElementParams } from '../model/params';
import { coerceParamValue } from '../params/definitions';
import { getEffectDefaults, getEffectDefinition } from './effectRegistry';
import { findEffect, listEffects, updateEffect } from './elementEffects';

export interface EffectRef extends ElementRef {
  effectId: string;
}

export class AddClipEffectCommand extends ElementCommand<ElementRef & { effectType: string }> {
  /**
   * Set during the edit, so it has to be read after the command has run.
   */
  private effectId: string | null = null;

  /** Null when nothing was added. */
  getEffectId(): string | null {
    return this.effectId;
  }

  protected editElement(element: TimelineElement): TimelineElement {
    const definition = getEffectDefinition(this.input);
    if (!definition) editorLog.warn('Unknown effect:', this.input.effectType);
    if (!definition || !isVisualElement(element)) return element;
    this.effectId = generateUUID();
    const effect = {
      id: this.effectId,
      type: definition.type,
      params: getEffectDefaults(definition),
      enabled: true,
    };
    return { ...element, effects: [...listEffects(element), effect] };
  }
}

/** The effect's keyframes go with it: they would stay on the timeline with nothing to animate. */
export class RemoveClipEffectCommand extends ElementCommand<EffectRef> {
  protected editElement(element: TimelineElement): TimelineElement {
    const { effectId } = this.input;
    if (!isVisualElement(element) || !findEffect(element, effectId)) return element;
    return {
      ...element,
      effects: listEffects(element).filter(effect => effect.id !== effectId),
      animations: withoutProperties(element.animations, path => isPathOfEffect(path, effectId)),
    };
  }
}

export class ToggleClipEffectCommand extends ElementCommand<EffectRef> {
  protected editElement(element: TimelineElement): TimelineElement {
    return updateEffect(element, this.input.effectId, effect => ({ ...effect, enabled: !effect.enabled }));
  }
}

/** Merges the params into the effect's, each made valid; those that can't be are left out. */
export class UpdateClipEffectParamsCommand extends ElementCommand<EffectRef & { params: ElementParams }> {
  protected editElement(element: TimelineElement): TimelineElement {
    return updateEffect(element, this.input.effectId, effect => {
      const params = { ...effect.params };
      // Walks the definition's params rather than the input's, so a key that the effect doesn't
      // define is never stored. An effect of unknown type has no definition here and keeps its
      // params.
      for (const param of getEffectDefinition({ effectType: effect.type })?.params ?? []) {
        const value = coerceParamValue({ param, value: this.input.params[param.key] });
        if (value !== null) params[param.key] = value;
      }
      return { ...effect, params };
    });
  }
}

export class ReorderClipEffectsCommand extends ElementCommand<
  ElementRef & { fromIndex: number; toIndex: number }
> {
  protected editElement(element: TimelineElement): TimelineElement {
    const { fromIndex, toIndex } = this.input;
    const effects = listEffects(element);
    // An index outside the list finds nothing, which also covers an empty list.
    const moved = effects[fromIndex];
    if (!moved || !isVisualElement(element)) return element;
    // `toIndex` counts positions in the list after the effect was taken out. With [a, b, c],
    // moving 0 to 2 first leaves [b, c], then gives [b, c, a]. A larger `toIndex` puts the effect
    // last, a negative one first.
    return {
      ...element,
      effects: effects.toSpliced(fromIndex, 1).toSpliced(clamp(toIndex, 0, effects.length), 0, moved),
    };
  }
}
