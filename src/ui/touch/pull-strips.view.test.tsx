/*
 * Pulls a strip of four boxes with the mouse and looks at where it comes to rest and which clicks
 * get through. No test turns the pulling on itself: the strip stands in a LayerHost for that. The
 * snap type given to showStrip decides between free scrolling and resting at whole pages.
 */
import { expect, test, vi } from 'vitest';
import { LayerHost } from '../layers/layers.tsx';
import { dragMouse, showView } from '../test-view.ts';

/** Four boxes of 200 px in a strip of 200 px. */
function showStrip(snap: string) {
  const onTap = vi.fn();
  const place = showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>
        <style>{`#strip { scroll-snap-type: ${snap} }`}</style>
        <div id="strip" style={{ display: 'flex', width: '200px', overflow: 'auto hidden' }}>
          {[1, 2, 3, 4].map((box) => (
            <button
              key={box}
              type="button"
              style={{ flex: 'none', width: '200px', height: '100px', scrollSnapAlign: 'start' }}
              onClick={() => onTap(box)}
            >
              {box}
            </button>
          ))}
        </div>
      </LayerHost>
    </div>,
  );
  return { strip: place.querySelector('#strip')!, onTap };
}

test('the mouse pulls a strip along, and only a click without a movement is a tap', async () => {
  const { strip, onTap } = showStrip('none');
  await dragMouse([180, 50], [20, 50]);
  // The mouse goes 160 px to the left, and any speed left at its release carries the strip further
  // the same way.
  expect(strip.scrollLeft).toBeGreaterThan(150);
  expect(onTap).not.toHaveBeenCalled();
  // Clicks are stopped as long as the tracker says that a drag has just ended, so this one is
  // repeated until it gets through.
  await vi.waitFor(async () => {
    await dragMouse([100, 50], [100, 50]);
    expect(onTap).toHaveBeenCalled();
  });
});

test('it turns a slider by one picture, and back', async () => {
  const { strip } = showStrip('x mandatory');
  // Each pull starts at the page where the last one ended. From 0, a pull of 120 px is 0.6 of a
  // page and rounds to one page on; from 400 the same way back leads to 200.
  for (const [from, to, page] of [
    [180, 60, 1],
    [180, 60, 2],
    [60, 180, 1],
  ] as const) {
    await dragMouse([from, 50], [to, 50]);
    await vi.waitFor(() => expect(strip.scrollLeft).toBe(page * 200));
  }
});

test('text in a strip can be selected with the mouse where that is meant', async () => {
  const { strip } = showStrip('none');
  strip.firstElementChild!.outerHTML =
    '<pre style="flex: none; width: 200px; user-select: text"><code>ISO 100, f/1.4, 1/250 s</code></pre>';
  // The mouse goes down on the code element, while the style is set on the pre around it: stripOf
  // reads the computed value, which is text there too.
  await dragMouse([100, 20], [5, 20]);
  expect([strip.scrollLeft, getSelection()!.toString()]).toEqual([0, expect.stringContaining('100')]);
});
