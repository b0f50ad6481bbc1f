import { audioClip, channel, imageClip, mediaAsset, seconds, textClip, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { seededRandom } from '@tests/builders/seededRandom';
import { expect, test } from 'vitest';
import type { EditorCore } from '../../core/EditorCore';
import { useTimelineSettingsStore } from '../../core/stores/timelineSettingsStore';
import { listElements, listTracks, type SceneTracks } from '../../model/tracks';
import { resolveTrackPlacement } from '../placement/placement';

const STEPS = 200;
const FRAME = seconds(1 / 30);

/** Each edit is one step of the history, or none when it finds nothing to work on. */
function createEdits(editor: EditorCore, random: (below: number) => number) {
  const { timeline, clipboard, selection, command } = editor;
  const pick = <Item>(items: Item[]) => items[random(items.length)];
  const all = () => listElements(tracksOf(editor));
  const some = () => Array.from({ length: 1 + random(3) }, () => pick(all()) ?? []).flat();
  const anyTime = () => random(40 * 30) * FRAME;

  function insert() {
    const given = { startTime: anyTime(), duration: (15 + random(200)) * FRAME };
    const film = videoClip('film', { ...given, animations: { opacity: channel([0, 0], [0.5, 1]) } });
    const element =
      pick([film, film, imageClip('picture', given), audioClip('sound', given), textClip('title', given)]) ??
      film;
    timeline.insertElement({ element, placement: { mode: 'auto' } });
  }

  /** As a drag does: to the hovered row, or to a new one where that has no room. */
  function move() {
    const found = pick(all());
    if (!found) return;
    const tracks = tracksOf(editor);
    const rows = listTracks(tracks);
    const { elementId, element } = found;
    const startTime = anyTime();
    const place = resolveTrackPlacement({
      tracks,
      elementType: element.type,
      timeSpans: [{ startTime, duration: element.duration, excludeElementId: elementId }],
      strategy: {
        type: 'preferIndex',
        trackIndex: pick([tracks.overlay.length, random(rows.length)]) ?? 0,
        hoverDirection: 'above',
      },
      mainTrackMagnet: command.magnetOptions.mainTrackMagnetEnabled,
    });
    const existing = place?.kind === 'existingTrack' ? place : undefined;
    const targetTrackId = rows[existing?.trackIndex ?? -1]?.id ?? crypto.randomUUID();
    timeline.moveElements({
      moves: [
        {
          elementId,
          sourceTrackId: found.trackId,
          targetTrackId,
          newStartTime: existing?.adjustedStartTime ?? startTime,
        },
      ],
      createTracks:
        place?.kind === 'newTrack'
          ? [{ id: targetTrackId, type: place.trackType, index: place.insertIndex }]
          : [],
    });
  }

  function split() {
    const found = pick(all());
    if (!found) return;
    const splitTime = found.element.startTime + random(found.element.duration + 1);
    const elements = random(3) ? [found] : all();
    timeline.splitElements({
      elements,
      splitTime,
      retainSide: pick(['both', 'both', 'left', 'right'] as const),
    });
  }

  function retime() {
    const found = pick(all().filter(({ element }) => element.type === 'video' || element.type === 'audio'));
    if (found)
      timeline.updateElementRetime({
        ...found,
        retime: pick([undefined, { rate: 0.3 }, { rate: 1.5 }, { rate: 3 }]),
      });
  }

  function separate() {
    const found = pick(all().filter(({ element }) => element.type === 'video'));
    if (found) timeline.toggleSourceAudioSeparation(found);
  }

  function paste() {
    const selected = selection.getSnapshot();
    selection.setSelectedElements({ elements: some() });
    clipboard.copy();
    selection.restoreSnapshot({ snapshot: selected });
    clipboard.paste({ time: anyTime() });
  }

  const remove = () => timeline.deleteElements({ elements: some() });
  const duplicate = () => timeline.duplicateElements({ elements: some() });
  return [insert, insert, insert, move, move, split, retime, separate, paste, remove, duplicate];
}

function findFaults(tracks: SceneTracks, isPacked: boolean): string[] {
  const faults: string[] = [];
  const ids = listElements(tracks).map(({ elementId }) => elementId);
  if (new Set(ids).size < ids.length) faults.push('an id is used twice');
  for (const track of listTracks(tracks)) {
    let end = 0;
    for (const { startTime, duration } of track.elements.toSorted((a, b) => a.startTime - b.startTime)) {
      if (!Number.isInteger(startTime) || !Number.isInteger(duration) || duration <= 0)
        faults.push('no whole ticks');
      if (startTime < end) faults.push(`overlap on a ${track.type} track`);
      if (isPacked && track === tracks.main && startTime > end) faults.push('gap in the main track');
      end = startTime + duration;
    }
  }
  return faults;
}

const cases = (['on', 'on without linkage', 'off', 'switched about'] as const).flatMap(magnet =>
  [1, 2, 3, 17].map(seed => ({ magnet, seed })),
);

test.each(cases)(
  '200 random edits never overlap, and are undone and redone exactly (magnet $magnet, seed $seed)',
  ({ magnet, seed }) => {
    const assets = [
      mediaAsset('film'),
      mediaAsset('picture', { type: 'image' }),
      mediaAsset('sound', { type: 'audio' }),
    ];
    const editor = openCut({ assets, magnet: magnet !== 'off', linkage: magnet !== 'on without linkage' });
    const { command, selection } = editor;
    const next = seededRandom(seed);
    const random = (below: number) => Math.floor(next() * below);
    const edits = createEdits(editor, random);
    // As text, so that a record which is changed in place can't change its own reference.
    const snapshot = () => JSON.stringify([tracksOf(editor), selection.getSnapshot()]);

    const states = [snapshot()];
    while (states.length <= STEPS) {
      if (magnet === 'switched about' && random(8) === 0)
        useTimelineSettingsStore.setState({ mainTrackMagnetEnabled: random(2) === 0 });
      const revision = command.getRevision();
      const edit = edits[random(edits.length)];
      edit?.();
      if (command.getRevision() === revision) continue;
      states.push(snapshot());
      expect(
        findFaults(tracksOf(editor), command.magnetOptions.mainTrackMagnetEnabled),
        `step ${states.length - 1}, ${edit?.name}`,
      ).toEqual([]);
    }
    expect(new Set(states).size).toBeGreaterThan(STEPS * 0.9);

    for (const state of states.slice(0, -1).reverse()) {
      command.undo();
      expect(snapshot()).toBe(state);
    }
    expect(command.canUndo()).toBe(false);
    for (const state of states.slice(1)) {
      command.redo();
      expect(snapshot()).toBe(state);
    }
  },
  30_000,
);
