/** A MIDI file with one track: a scale up and down, a note each beat. */
export async function makeMelody({ key }: { key: number }): Promise<Uint8Array> {
  const ticksPerBeat = 96;
  const notes = [0, 2, 4, 5, 7, 9, 11, 12, 11, 9, 7, 5, 4, 2, 0].map(step => key + step);
  const track = Buffer.from([
    ...notes.flatMap(note => [0, 0x90, note, 80, ticksPerBeat, 0x80, note, 0]),
    // The end of the track.
    ...[0, 0xff, 0x2f, 0],
  ]);
  const header = Buffer.from('MThd\0\0\0\x06\0\0\0\x01\0\0MTrk\0\0\0\0', 'latin1');
  header.writeUInt16BE(ticksPerBeat, 12);
  header.writeUInt32BE(track.length, 18);
  return Buffer.concat([header, track]);
}
