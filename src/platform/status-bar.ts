const wanted: { readonly colour: string }[] = [];
let atRest = '';

/** Colours the phone's own bar at the top; the signs in it become light or dark by themselves. Returns the undo. */
export function colourStatusBar(colour: string): () => void {
  const theme = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (!theme) return () => {};
  if (wanted.length === 0) atRest = theme.content;
  const own = { colour };
  // A closing page may undo its colour only after the next page has set one.
  const show = () => {
    theme.content = wanted.at(-1)?.colour ?? atRest;
  };
  wanted.push(own);
  show();
  return () => {
    if (wanted.includes(own)) wanted.splice(wanted.indexOf(own), 1);
    show();
  };
}
