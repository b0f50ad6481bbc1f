/** What stands in the story for a film whose words the user will paste. The film itself is never read. */
const markerOf = (name: string) => `本地视频：${name}\n请手动粘贴视频字幕或口播文案，然后点击「✨ 改写」。`;

export const withVideoMarker = (story: string, name: string): string =>
  [story, markerOf(name)].filter(Boolean).join('\n\n');

/** The story as it is when the user has written behind the marker. */
export function withoutVideoMarker(story: string, name: string): string {
  const marker = markerOf(name);
  if (story === marker) return '';
  return story.endsWith(`\n\n${marker}`) ? story.slice(0, -marker.length - 2) : story;
}
