import './board/board'
import './settings/home-file'
import './settings/profile'
import './settings/wishes'
