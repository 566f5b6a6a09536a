/** A picture that only the video editor has. */
export const filmIcon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor_video' })
