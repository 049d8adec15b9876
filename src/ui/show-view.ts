// Types of `cdp()`, the browser's own input.
import type {} from '@vitest/browser-playwright';
import { type ComponentChildren, render } from 'preact';
import { onTestFinished } from 'vitest';

/** For tests: draws a view in the page, and takes it away when the test ends. */
export function showView(view: ComponentChildren): HTMLElement {
  const place = document.body.appendChild(document.createElement('div'));
  render(view, place);
  onTestFinished(() => {
    render(null, place);
    place.remove();
  });
  return place;
}
