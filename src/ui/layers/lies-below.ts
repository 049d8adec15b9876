/** Whether something else lies over the element's page or screen: nobody aims at it, or reads it. */
export const liesBelow = (element: Element): boolean => element.closest('[inert], [data-below]') !== null;
