/*
 * Converts between the movement fields of a shot and the selection that is edited, and applies
 * presets to the latter. Each way in passes through the same normalizing step, so unknown ids are
 * dropped before anything is written back to a shot.
 */
import { findMovementOption, singleChoiceGroups } from './movementOptions';
import { findMovementPreset } from './movementPresets';
import { buildMovementPrompt, describeMovement, mapSingleChoices, resolveShotMovement } from './movementText';
import { type MovementSelection, type ShotMovementFields, shotFieldOf } from './records';

/** A complete selection that holds only what the library knows. */
export function normalizeMovementSelection(selection: Partial<MovementSelection>): MovementSelection {
  // An unknown preset id becomes empty while the single choices stay. Missing optics give an empty
  // list, and duplicates are kept once, in their first place.
  return {
    categoryId: selection.categoryId ?? 'basic',
    presetId: findMovementPreset(selection.presetId)?.id ?? '',
    ...mapSingleChoices(group => findMovementOption(group, selection[group])?.id ?? ''),
    optics: [...new Set(selection.optics)].filter(id => findMovementOption('optics', id)),
  };
}

export function movementSelectionOfShot(shot: ShotMovementFields): MovementSelection {
  const { preset, ...choices } = resolveShotMovement(shot);
  return normalizeMovementSelection({ ...choices, categoryId: preset?.categoryId, presetId: preset?.id });
}

/** Takes a pressed preset: a new one replaces every choice, and the chosen one clears them. */
export function toggleMovementPreset(selection: MovementSelection, id: string): MovementSelection {
  if (selection.presetId === id) return normalizeMovementSelection({ categoryId: selection.categoryId });
  const preset = findMovementPreset(id);
  // The spread also brings the preset's name and texts, but normalizing picks only the fields of a
  // selection. An unknown id changes nothing.
  return preset ? normalizeMovementSelection({ ...preset, presetId: id }) : selection;
}

export function applyMovementSelection<Shot extends ShotMovementFields>(
  shot: Shot,
  selection: Partial<MovementSelection>,
): Shot {
  const chosen = normalizeMovementSelection(selection);
  const fields: ShotMovementFields = {
    movementPresetId: chosen.presetId || undefined,
    movementOptics: chosen.optics.length > 0 ? chosen.optics : undefined,
  };
  // Groups without a choice are written as undefined rather than left out, so that the spread
  // below clears what the shot held before.
  for (const group of singleChoiceGroups) fields[shotFieldOf[group]] = chosen[group] || undefined;
  const summary = describeMovement(fields);
  // With nothing chosen, the optional texts become undefined, while movement keeps whatever text
  // the summary is.
  return {
    ...shot,
    ...fields,
    movementSummary: summary || undefined,
    movementPrompt: buildMovementPrompt(fields) || undefined,
    movement: summary,
  };
}
