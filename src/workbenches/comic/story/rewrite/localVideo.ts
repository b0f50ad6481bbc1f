/** The marker in a story for a film whose words the user will paste. The film itself is never read. */
const markerOf = (name: string, button = '开始改写') =>
  `本地视频：${name}\n请手动粘贴视频字幕或口播文案，然后点击「${button}」。`;

export const withVideoMarker = (story: string, name: string): string =>
  [story, markerOf(name)].filter(Boolean).join('\n\n');

/** The story without the film's marker; unchanged when the user has written behind the marker. */
export function withoutVideoMarker(story: string, name: string): string {
  // Stories of earlier versions name the button otherwise.
  const marker = [markerOf(name), markerOf(name, '✨ 改写')].find(marker => story.endsWith(marker));
  if (!marker || story === marker) return marker ? '' : story;
  return story.endsWith(`\n\n${marker}`) ? story.slice(0, -marker.length - 2) : story;
}
