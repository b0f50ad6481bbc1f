/** The text of a script that runs in a page, bundled into one piece by the build of the host. */
declare module '*?page-script' {
  const code: string;
  export default code;
}
