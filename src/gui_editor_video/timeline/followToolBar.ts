import { sections } from '@/gui_editor_video/timeline/sections'
import type { TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import type { Stop } from '@/platform/notifier'

/** The timeline brings forward what the open tools are for, and a chosen clip opens the tools for clips. */
export function followToolBar(view: TimelineView): Stop {
  const { session, way } = view
  const isClipChosen = () => session.selectedItem?.list === 'videoClips'
  const showRows = () => {
    view.open.value = sections.find(({ adding }) => adding && adding.group === way.value[0])?.list ?? null
  }
  const chooseClip = () => view.chooseClip()
  /** What a tool has added is chosen, and its rows show as after a tap on it. */
  const showChosen = () => {
    const list = session.selectedItem?.list
    if (list && list !== 'videoClips' && !view.open.value && !view.isWorking) view.open.value = list
  }
  let group = way.value[0]
  const stops = [
    way.listen(([next]) => {
      if (next === group) return
      group = next
      showRows()
      if (!view.isForClips && isClipChosen() && !view.isWorking) session.selected.value = null
      chooseClip()
    }),
    session.selected.listen((id) => {
      if (!id) showRows()
      else if (isClipChosen() && !view.isForClips && !view.isWorking) way.value = ['editGroup']
      else showChosen()
    }),
    session.state.listen(showChosen),
    session.changes.listen(chooseClip),
    session.state.listen(chooseClip),
    session.player.state.listen(chooseClip),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
