import { findMovementOption, singleChoiceGroups } from '@/generation/shots/movementOptions';
import { findMovementPreset, type MovementPreset } from '@/generation/shots/movementPresets';
import { describeMovement } from '@/generation/shots/movementText';
import { type MovementSelection, type ShotMovementFields, shotFieldOf } from '@/generation/shots/records';

export const mostLensEffects = 2;

/** Takes the movement's text out of a prompt, with one comma, and sets the next one at the end. */
export function replaceMovementText(prompt: string, previous: string, next: string): string {
  const start = prompt.lastIndexOf(previous);
  const before = prompt.slice(0, start);
  const after = prompt.slice(start + previous.length);
  const head = before.replace(/\s*[,，]\s*$/, '');
  const rest = head + (head === before ? after.replace(/^\s*[,，]\s*/, '') : after);
  return [rest.trim().replace(/[,，\s]+$/, ''), next].filter(Boolean).join(', ');
}

export function movementLabel(shot: ShotMovementFields | null): string {
  return (shot && (shot.movementSummary || describeMovement(shot))) || '选择运镜方案';
}

/** The shot's own choices, without those of its preset. */
export function countChoices(shot: ShotMovementFields | null): number {
  const singles = singleChoiceGroups.filter(group => shot?.[shotFieldOf[group]]);
  return singles.length + (shot?.movementOptics?.length ?? 0);
}

/** The number of choices that differ from the preset, or from an empty selection. */
export function countTweaks(selection: MovementSelection): number {
  const preset = findMovementPreset(selection.presetId);
  const singles = singleChoiceGroups.filter(group => selection[group] !== (preset?.[group] ?? ''));
  const effects = preset
    ? Number(selection.optics.join() !== (preset.optics ?? []).join())
    : selection.optics.length;
  return singles.length + effects;
}

export function describePresetChoices(preset: MovementPreset): string {
  const singles = singleChoiceGroups.map(group => findMovementOption(group, preset[group]));
  const effects = (preset.optics ?? []).map(id => findMovementOption('optics', id));
  return [...singles, ...effects]
    .flatMap(option => option?.label ?? [])
    .slice(0, 4)
    .join(' + ');
}
