/** Colours the phone's own bar at the top; the signs in it become light or dark by themselves. Returns the undo. */
export function colourStatusBar(colour: string): () => void {
  const theme = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (!theme) return () => {};
  const before = theme.content;
  theme.content = colour;
  return () => {
    theme.content = before;
  };
}
