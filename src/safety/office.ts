import './index'
import './hub/hub'
import './talks/office'
import './assessments/office'
